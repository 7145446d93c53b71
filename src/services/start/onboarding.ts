import { findRoute } from '../../network/routes';
import type { Device } from '../../platform/device';
import { type AppParts, isOn } from '../actions/handler';

/** So long the app waits for a backend that looks for an address, in milliseconds. */
const patience = 5000;

/** Whether the shop knows where to deliver, or lets the shopper look around without that. */
export async function isOnboarded(app: AppParts): Promise<boolean> {
  const { store } = app.device;
  if (!isOn(store.read('addressSynced')) && (await app.session.isSignedIn())) await addressChecked(app);
  return hasAddress(app) || isOn(store.read('bypass_onboarding'));
}

const checks = new WeakMap<Device, Promise<unknown>>();

/** The first page and the link that the app was started with wait for the same check, and once only. */
function addressChecked(app: AppParts): Promise<unknown> {
  const { device } = app;
  const late = () => new Promise((resolve) => setTimeout(resolve, patience));
  const check = checks.get(device) ?? Promise.race([checkAddress(app).finally(() => checks.delete(device)), late()]);
  checks.set(device, check);
  return check;
}

export function hasAddress({ device: { store } }: AppParts): boolean {
  return store.read('x-address-id') !== undefined;
}

/** Lets the backend find the address of whoever has signed in. It may have a page to open instead. */
export async function checkAddress(app: AppParts): Promise<boolean> {
  const { store, documents } = app.device;
  const route = await findRoute(documents.routes, store.read('onboarding_validation_route') ?? '');
  if (!route) return false;
  const { offline, failed, goTo } = await app.network.request({
    url: route.url,
    method: 'get',
    parameters: {},
    force: true,
  });
  if (offline || failed) return false;
  store.write('addressSynced', 'true');
  if (goTo) app.runOnPage({ action: goTo, type: 'navigation', parameters: {} });
  return !goTo;
}
