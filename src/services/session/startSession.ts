import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { readSpecialRoutes } from '../../network/specialRoutes';
import { isTrue, sessionKey } from '../../platform/settings';
import type { AppServices } from '../appServices';
import { checkAddressWithBackend, hasAddress, isOnboarded } from '../start/onboarding';
import { readClaims } from './claims';
import { clearShopperSettings } from './signOut';
import { saveTokens, type TokenRecord } from './tokens';

/** Takes the tokens into use, and says where the app goes with them. */
export async function startSession(
  tokens: TokenRecord | undefined,
  redirectPath: string | undefined,
  app: AppServices,
): Promise<ActionResult> {
  const { navigation, device, session } = app;
  const wasOnboarded = await isOnboarded(app);
  if (!tokens) return { ...emptyResult, reload: true };
  const before = await session.readTokens();
  if (before && readClaims(before.token).sub !== readClaims(tokens.token).sub) {
    // Their address and all that they have chosen are not for this shopper.
    await session.deleteAndRevokeTokens();
    clearShopperSettings(device.store, true);
  }
  await saveTokens(device, tokens);
  // What was answered to a stranger, or to somebody else, is not for this shopper.
  await device.fileCache.clear();
  const isReady = hasAddress(app) || ((await checkAddressWithBackend(app)) && hasAddress(app));
  if (redirectPath !== undefined) return { ...emptyResult, goTo: redirectPath };
  if (isReady && wasOnboarded) return { ...emptyResult, reload: true };
  navigation.bottomBarRoutes = [];
  return isReady ? { ...emptyResult, goTo: readSpecialRoutes(device.store).home } : emptyResult;
}

/** Renews the tokens when that is forced, or was put off. */
export async function refreshTokenIfDue(
  isForced: boolean,
  redirectPath: string | undefined,
  app: AppServices,
): Promise<ActionResult> {
  const { session, device, report } = app;
  const isDue = isForced || isTrue(device.store.read(sessionKey));
  if (!isDue || !(await session.isSignedIn())) return emptyResult;
  const isRenewed = await session.renewTokens().catch(report);
  return startSession(isRenewed ? await session.readTokens() : undefined, redirectPath, app);
}
