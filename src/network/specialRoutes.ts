import type { Device } from '../platform/device';
import type { KeyValueStore } from '../platform/keyValueStore';
import type { AppConfiguration } from './configuration';
import { findRoute, offlinePath } from './routes';

/**
 * The pages that the app opens by itself. Each entry lists the setting that stores the page's path, the configuration
 * property that contains the path, and "needed" if the app ignores new routes without this property.
 */
const specialRouteKeys = {
  home: ['private_route', 'initialPrivate', 'needed'],
  entrance: ['public_route', 'initialPublic', 'needed'],
  config: ['config_route', 'initialPublicConfig', 'needed'],
  reauth: ['reauth_route', 'reauthRoute', 'needed'],
  offlineData: ['offline_resource', 'offlineData', 'needed'],
  onboarding: ['onboarding_route', 'onboardingRoute', 'needed'],
  onboardingValidation: ['onboarding_validation_route', 'onboardingValidationRoute'],
  userDeleted: ['user_deleted_route', 'userDeletedRoute'],
  notificationPreference: ['notification_preference_route', 'notificationPreferenceRoute'],
  analyticsIdentify: ['analytics_identify_route', 'analyticsIdentifyRoute'],
} as const;

const offlineSetting = 'offline_route';

export const routeSettingKeys = [offlineSetting, ...Object.values(specialRouteKeys).map(([setting]) => setting)];
export const requiredRouteKeys = Object.values(specialRouteKeys).flatMap(([, key, needed]) => (needed ? key : []));

/**
 * Stores the paths of the special pages, such as the home page. If a new path has no route, but the previous one still
 * has, the previous path is kept and an error is reported. Otherwise a typo in the configuration would leave the shop
 * without a home page.
 */
export async function storeSpecialRoutes(
  { store, documents: { routes } }: Pick<Device, 'store' | 'documents'>,
  configuration: AppConfiguration,
  report: (error: unknown) => void,
): Promise<void> {
  for (const [setting, key, needed] of Object.values(specialRouteKeys)) {
    const path = configuration[key];
    const previousPath = store.read(setting);
    const isNewPath = needed && path && previousPath && path !== previousPath;
    const isTypo = isNewPath && !(await findRoute(routes, path)) && (await findRoute(routes, previousPath));
    if (isTypo)
      report(new Error(`The routes have no "${path}". Add a route with this path, or name another one in "${key}".`));
    else store.write(setting, path);
  }
}

/**
 * Whether the phone has stored the paths of all pages with which the app can start. Some may be missing if the phone's
 * storage was full.
 */
export function hasStoredAllStartPagePaths(store: KeyValueStore): boolean {
  const { home, entrance, config, onboarding } = specialRouteKeys;
  return [home, entrance, config, onboarding].every(([setting]) => store.read(setting) !== undefined);
}

/** Returns the paths of the special pages, with defaults for those that the stored configuration doesn't name. */
export function readHomeAndSpecialPagePaths(store: KeyValueStore) {
  const path = (name: keyof typeof specialRouteKeys) => store.read(specialRouteKeys[name][0]);
  const offline = store.read(offlineSetting) ?? offlinePath;
  return {
    offline,
    /** The first page for shoppers who are signed in. */
    home: path('home') ?? offline,
    /** The first page for shoppers who are not signed in. */
    entrance: path('entrance') ?? offline,
    /** The page on which shoppers choose their language and country. */
    config: path('config') ?? offline,
    onboarding: path('onboarding') ?? offline,
    userDeleted: path('userDeleted') ?? '/delete',
    offlineData: path('offlineData') ?? '/core_offline',
    // A shop may do without the following pages. Their paths are undefined then.
    onboardingValidation: path('onboardingValidation'),
    notificationPreference: path('notificationPreference'),
    analyticsIdentify: path('analyticsIdentify'),
  };
}

/**
 * Whether this is one of the two start pages: the one for signed-in shoppers, or the one for everybody else. Without a
 * configuration, there is no start page.
 */
export function isHomeOrEntrancePage(path: string, store: KeyValueStore): boolean {
  const { home, entrance, offline } = readHomeAndSpecialPagePaths(store);
  return [home, entrance].includes(path) && path !== offline;
}

/** Whether this is the page for shoppers who have deleted their account. Opening it ends the session. */
export function isAccountDeletedPage(path: string, store: KeyValueStore): boolean {
  return path === readHomeAndSpecialPagePaths(store).userDeleted;
}
