import { withLock } from '../../platform/withLock';
import { requestTokens, revokeTokens, serverForJourney } from './authorizationServer';
import type { SessionDependencies } from './dependencies';
import { isPastRefreshWindow, readTokens, saveTokens, type TokenRecord } from './tokens';

/**
 * Refresh tokens work once, so only one of all who need new tokens asks for them. Those who have waited for it find
 * others than the refused one, and take them.
 */
export function renewTokensOnce(parts: SessionDependencies, refusedToken?: string): Promise<TokenRecord | undefined> {
  return withLock('session', async () => {
    const tokens = await readTokens(parts.device);
    if (!tokens || (refusedToken !== undefined && tokens.token !== refusedToken)) return tokens;
    if (isPastRefreshWindow(tokens, parts.device)) return undefined;
    return exchangeRefreshToken(tokens, parts);
  });
}

async function exchangeRefreshToken(tokens: TokenRecord, parts: SessionDependencies): Promise<TokenRecord | undefined> {
  const { device } = parts;
  const server = await serverForJourney(tokens.tokenJourney, parts);
  const renewed = await requestTokens(server, 'refresh_token', { refresh_token: tokens.refreshToken }, tokens);
  if (!renewed) return undefined;
  if (await saveTokens(device, renewed, tokens)) return renewed;
  // The shopper has signed out meanwhile, or somebody else has signed in.
  await revokeTokens(server, renewed);
  return undefined;
}
