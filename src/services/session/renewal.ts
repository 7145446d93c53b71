import { withLock } from '../../platform/withLock';
import { askForTokens, authorizationServer, revoke } from './authorizationServer';
import type { SessionParts } from './parts';
import { isPastRefreshWindow, readTokens, saveTokens, type TokenRecord } from './tokens';

/**
 * Refresh tokens work once, so only one of all who need new tokens asks for them. Those who have waited for it find
 * others than the refused one, and take them.
 */
export function renewTokens(parts: SessionParts, refused?: string): Promise<TokenRecord | undefined> {
  return withLock('session', async () => {
    const tokens = await readTokens(parts.device);
    if (!tokens || (refused !== undefined && tokens.token !== refused)) return tokens;
    if (isPastRefreshWindow(tokens, parts.device)) return undefined;
    return refresh(tokens, parts);
  });
}

async function refresh(tokens: TokenRecord, parts: SessionParts): Promise<TokenRecord | undefined> {
  const { device } = parts;
  const server = await authorizationServer(tokens.tokenJourney, parts);
  const renewed = await askForTokens(server, 'refresh_token', { refresh_token: tokens.refreshToken }, tokens);
  if (!renewed) return undefined;
  if (await saveTokens(device, renewed, tokens)) return renewed;
  // The shopper has signed out meanwhile, or somebody else has signed in.
  await revoke(server, renewed);
  return undefined;
}
