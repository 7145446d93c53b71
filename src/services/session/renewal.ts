import { withLock } from '../../platform/withLock';
import { getServerUrlsAndClientId, requestTokens, revokeTokens } from './authorizationServer';
import type { SessionDependencies } from './dependencies';
import { isPastRefreshWindow, migrateAndReadTokens, replaceTokens, type TokenRecord } from './tokens';

/**
 * Renews the tokens. A refresh token works only once, so only one tab at a time renews them. All others wait, then find
 * that `refusedToken` was replaced, and use the new tokens.
 */
export function renewTokensUnlessReplaced(
  dependencies: SessionDependencies,
  refusedToken?: string,
): Promise<TokenRecord | undefined> {
  return withLock('session', async () => {
    const tokens = await migrateAndReadTokens(dependencies.device);
    if (!tokens) return undefined;
    const wasReplaced = refusedToken !== undefined && tokens.token !== refusedToken;
    if (wasReplaced) return tokens;
    if (isPastRefreshWindow(tokens, dependencies.device)) return undefined;
    return requestNewTokens(tokens, dependencies);
  });
}

/**
 * Requests new tokens and stores them. Returns undefined if the server refuses, or if the session has ended in the
 * meantime.
 */
async function requestNewTokens(
  tokens: TokenRecord,
  dependencies: SessionDependencies,
): Promise<TokenRecord | undefined> {
  const { device } = dependencies;
  const server = await getServerUrlsAndClientId(tokens.tokenJourney, dependencies);
  const renewed = await requestTokens(server, 'refresh_token', { refresh_token: tokens.refreshToken }, tokens);
  if (!renewed) return undefined;
  if (await replaceTokens(device, tokens, renewed)) return renewed;
  // The shopper has signed out in the meantime, or somebody else has signed in.
  await revokeTokens(server, renewed);
  return undefined;
}
