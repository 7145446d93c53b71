import { findRoute } from '../../network/routes';
import { type AppParts, isOn } from '../actions/handler';

/** Whether the shop knows where to deliver, or lets the shopper look around without that. */
export async function isOnboarded(app: AppParts): Promise<boolean> {
  const { store } = app.device;
  if (!isOn(store.read('addressSynced')) && (await app.session.isSignedIn())) await checkAddress(app);
  return hasAddress(app) || isOn(store.read('bypass_onboarding'));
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
