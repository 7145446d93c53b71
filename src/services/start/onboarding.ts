import { findRoute } from '../../network/routes';
import { readHomeAndSpecialPagePaths } from '../../network/specialRoutes';
import type { Device } from '../../platform/device';
import { isTrueIgnoringCase } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import type { AppServices } from '../appServices';

/** Whether the shop knows where to deliver, or lets the shopper look around without an address. */
export function hasAddressOrSkippedOnboarding(app: AppServices): boolean {
  return hasAddress(app) || isTrueIgnoringCase(app.device.store.read('bypass_onboarding'));
}

/** Fetches the address of a signed-in shopper, unless the backend has already answered this request earlier. */
export async function fetchAddressOnceIfSignedIn(app: AppServices): Promise<void> {
  const isDue = !isTrueIgnoringCase(app.device.store.read('addressSynced')) && (await app.session.isSignedIn());
  if (isDue) await (latestChecks.get(app.device) ?? fetchDeliveryAddress(app));
}

/**
 * The latest check whether the shopper has a delivery address. Signing in, opening the first page and opening the first
 * link all need the result, so they share one check.
 */
const latestChecks = new WeakMap<Device, Promise<unknown>>();
/** How long the result of an address check is reused before the backend is asked again. */
const checkLifetimeMs = 30_000;

export function hasAddress({ device: { store } }: AppServices): boolean {
  return store.read('x-address-id') !== undefined;
}

/**
 * Requests the shopper's address from the backend. If the response names a page that the shopper has to visit first,
 * for example to enter an address, opens that page. The response may also contain neither an address nor a page.
 */
export function fetchDeliveryAddress(app: AppServices): Promise<{ readonly hasOpenedPage: boolean }> {
  const check = requestAddress(app).then((requiredPage) => {
    if (requiredPage) app.runOnPage({ action: requiredPage, type: 'navigation', parameters: {} });
    return { hasOpenedPage: Boolean(requiredPage) };
  });
  shareAddressCheck(check, app);
  return check;
}

/**
 * Lets the next address checks return immediately, without an address. Called when the sign-in has already taken too
 * long. If the address arrives later, it is still stored.
 */
export function skipDeliveryAddressChecksBriefly(app: AppServices): void {
  shareAddressCheck(Promise.resolve(), app);
}

function shareAddressCheck(check: Promise<unknown>, { device }: AppServices): void {
  latestChecks.set(device, check);
  setTimeout(() => {
    if (latestChecks.get(device) === check) latestChecks.delete(device);
  }, checkLifetimeMs);
}

/**
 * Loads the shopper's address. The response contains the address as settings, which the app stores. If the shopper must
 * fill in a page before using the shop, returns the path of that page.
 */
async function requestAddress(app: AppServices): Promise<string | undefined> {
  const { store, documents } = app.device;
  const route = await findRoute(documents.routes, readHomeAndSpecialPagePaths(store).onboardingValidation ?? '');
  if (!route) return undefined;
  const { offline, outcome, goTo } = await app.network.request({
    url: route.url,
    method: 'get',
    parameters: {},
    skipCache: true,
    timeoutMs: timeLimits.address,
  });
  if (offline || outcome !== 'done') return undefined;
  // The backend has answered, so it isn't asked again at the next start, even if the shopper has no address yet.
  store.write('addressSynced', 'true');
  return goTo;
}
