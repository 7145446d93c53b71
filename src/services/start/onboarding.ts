import { findRoute } from '../../network/routes';
import { readSpecialRoutes } from '../../network/specialRoutes';
import type { Device } from '../../platform/device';
import { isTrue } from '../../platform/settings';
import { timeLimits } from '../../platform/timeLimits';
import type { AppServices } from '../appServices';

/** Whether the shop knows where to deliver, or lets the shopper look around without that. */
export async function isOnboarded(app: AppServices): Promise<boolean> {
  const { store } = app.device;
  if (!isTrue(store.read('addressSynced')) && (await app.session.isSignedIn())) {
    await (checks.get(app.device) ?? checkAddressWithBackend(app));
  }
  return hasAddress(app) || isTrue(store.read('bypass_onboarding'));
}

/** The sign-in, the first page and the link that the app was started with wait for the same check, and once only. */
const checks = new WeakMap<Device, Promise<boolean>>();
/** After so many milliseconds a backend that hasn't answered may be asked again. */
const checkLifetimeMs = 30_000;

export function hasAddress({ device: { store } }: AppServices): boolean {
  return store.read('x-address-id') !== undefined;
}

/** Lets the backend find the address of whoever has signed in. It may have a page to open instead. */
export function checkAddressWithBackend(app: AppServices): Promise<boolean> {
  return shareCheck(requestAddress(app), app);
}

/** They have waited long enough for the sign-in before the check. What it gives still counts. */
export function stopWaitingForAddress(app: AppServices): void {
  void shareCheck(Promise.resolve(false), app);
}

function shareCheck(check: Promise<boolean>, { device }: AppServices): Promise<boolean> {
  checks.set(device, check);
  setTimeout(() => checks.get(device) === check && checks.delete(device), checkLifetimeMs);
  return check;
}

async function requestAddress(app: AppServices): Promise<boolean> {
  const { store, documents } = app.device;
  const route = await findRoute(documents.routes, readSpecialRoutes(store).onboardingValidation ?? '');
  if (!route) return false;
  const { offline, outcome, goTo } = await app.network.request({
    url: route.url,
    method: 'get',
    parameters: {},
    skipCache: true,
    timeoutMs: timeLimits.address,
  });
  if (offline || outcome !== 'done') return false;
  store.write('addressSynced', 'true');
  if (goTo) app.runOnPage({ action: goTo, type: 'navigation', parameters: {} });
  return !goTo;
}
