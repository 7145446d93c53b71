import { authorizationServer, revoke } from './authorizationServer';
import type { SessionParts } from './parts';
import { deleteTokens, readTokens } from './tokens';

/**
 * Deletes the tokens, and tells the authorization server that they are worth nothing any more. Nobody waits for that:
 * who signs out is signed out. True when somebody was signed in.
 */
export async function endSession(parts: SessionParts): Promise<boolean> {
  const tokens = await readTokens(parts.device);
  await deleteTokens(parts.device);
  if (!tokens) return false;
  authorizationServer(tokens.tokenJourney, parts)
    .then((server) => revoke(server, tokens))
    .catch(parts.report);
  return true;
}
