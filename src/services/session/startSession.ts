import { type ActionResult, emptyResult } from '../../engine/actions/response';
import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import { isTrueIgnoringCase, sessionKey } from '../../platform/settings';
import type { AppServices } from '../appServices';
import {
  fetchAddressOnceIfSignedIn,
  fetchDeliveryAddress,
  hasAddress,
  hasAddressOrSkippedOnboarding,
} from '../start/onboarding';
import { readClaims } from './claims';
import { clearSettings } from './signOut';
import { saveTokensAndShopperId, type TokenRecord } from './tokens';

/**
 * Stores the tokens of a sign-in, loads the shopper's address, and returns where the app goes next. Without tokens, the
 * current page is only reloaded.
 */
export async function startSession(
  tokens: TokenRecord | undefined,
  redirectPath: string | undefined,
  app: AppServices,
): Promise<ActionResult> {
  const { navigation, device } = app;
  await fetchAddressOnceIfSignedIn(app);
  // Shoppers who could already use the shop before this sign-in stay on their page.
  const wasOnboarded = hasAddressOrSkippedOnboarding(app);
  if (!tokens) return { ...emptyResult, reload: true };
  await replaceSession(tokens, app);
  const hasOpenedPage = !hasAddress(app) && (await fetchDeliveryAddress(app)).hasOpenedPage;
  // If the backend has opened a page, for example to enter an address, that page stays, unless there is a
  // `redirectPath`.
  const canShopNow = hasAddress(app) && !hasOpenedPage;
  if (redirectPath !== undefined) return { ...emptyResult, goTo: redirectPath };
  if (canShopNow && wasOnboarded) return { ...emptyResult, reload: true };
  // Forget the tabs, because the first page after the onboarding defines new ones.
  navigation.bottomBarRoutes = [];
  return canShopNow ? { ...emptyResult, goTo: readHomeAndSpecialPagePaths(device.store).home } : emptyResult;
}

/**
 * Stores the tokens of a new session. If another shopper was signed in, that shopper's session and settings are
 * deleted.
 */
async function replaceSession(tokens: TokenRecord, { session, device }: AppServices): Promise<void> {
  const previousTokens = await session.readStoredTokens();
  const isOtherShopper = previousTokens && readClaims(previousTokens.token).sub !== readClaims(tokens.token).sub;
  if (isOtherShopper) {
    // The address and the settings of the previous shopper must not be used for the new one.
    await session.deleteTokensIfAnyAndStartRevoking();
    clearSettings(device.store, { keepConfiguration: true });
  }
  await saveTokensAndShopperId(device, tokens);
  // The cached responses were meant for somebody who was not signed in, or for another shopper.
  await device.fileCache.deleteAllAndRefuseOlder();
}

/** Renews the tokens if `isForced` is set, or if an earlier renewal was postponed. */
export async function renewDueSessionIfSignedIn(
  isForced: boolean,
  redirectPath: string | undefined,
  app: AppServices,
): Promise<ActionResult> {
  const { session, device, report } = app;
  const isDue = isForced || isTrueIgnoringCase(device.store.read(sessionKey));
  if (!isDue || !(await session.isSignedIn())) return emptyResult;
  const isRenewed = await session.renewTokens().catch(report);
  return startSession(isRenewed ? await session.readStoredTokens() : undefined, redirectPath, app);
}
