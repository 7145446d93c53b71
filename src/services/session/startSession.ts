import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { readSpecialRoutes } from '../../network/specialRoutes';
import { isTrue, sessionKey } from '../../platform/settings';
import type { AppParts } from '../parts';
import { checkAddress, hasAddress, isOnboarded } from '../start/onboarding';
import { claimsOf } from './claims';
import { clearSettings } from './signOut';
import { saveTokens, type TokenRecord } from './tokens';

/** Takes the tokens into use, and says where the app goes with them. */
export async function startSession(
  tokens: TokenRecord | undefined,
  redirectPath: string | undefined,
  app: AppParts,
): Promise<ActionResult> {
  const { navigation, device, session } = app;
  const wasOnboarded = await isOnboarded(app);
  if (!tokens) return { ...emptyResult, reload: true };
  const before = await session.tokens();
  if (before && claimsOf(before.token).sub !== claimsOf(tokens.token).sub) {
    // Their address and all that they have chosen are not for this shopper.
    await session.end();
    clearSettings(device.store, true);
  }
  await saveTokens(device, tokens);
  // What was answered to a stranger, or to somebody else, is not for this shopper.
  await device.fileCache.clear();
  const isReady = hasAddress(app) || ((await checkAddress(app)) && hasAddress(app));
  if (redirectPath !== undefined) return { ...emptyResult, goTo: redirectPath };
  if (isReady && wasOnboarded) return { ...emptyResult, reload: true };
  navigation.bottomBarRoutes = [];
  return isReady ? { ...emptyResult, goTo: readSpecialRoutes(device.store).home } : emptyResult;
}

/** Renews the tokens when that is forced, or was put off. */
export async function refreshToken(
  isForced: boolean,
  redirectPath: string | undefined,
  app: AppParts,
): Promise<ActionResult> {
  const { session, device, report } = app;
  const isDue = isForced || isTrue(device.store.read(sessionKey));
  if (!isDue || !(await session.isSignedIn())) return emptyResult;
  const isRenewed = await session.renew().catch(report);
  return startSession(isRenewed ? await session.tokens() : undefined, redirectPath, app);
}
