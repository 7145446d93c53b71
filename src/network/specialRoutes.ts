import type { Device } from '../platform/device';
import type { KeyValueStore } from '../platform/keyValueStore';
import type { AppConfiguration } from './configuration';
import { findRoute, offlinePath } from './routes';

/**
 * The pages that the app opens by itself: the setting that keeps the path of each, and the key under which a
 * configuration gives it. The routes of a configuration count only together with those that are needed.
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

/** A needed page that isn't there takes the place of none that is: a wrong name would close the shop. */
export async function storeSpecialRoutes(
  { store, documents: { routes } }: Pick<Device, 'store' | 'documents'>,
  configuration: AppConfiguration,
  report: (error: unknown) => void,
): Promise<void> {
  for (const [setting, key, needed] of Object.values(specialRouteKeys)) {
    const [path, before] = [configuration[key], store.read(setting)];
    const isChange = needed && path && before && path !== before;
    if (isChange && !(await findRoute(routes, path)) && (await findRoute(routes, before))) {
      report(new Error(`The routes have no "${path}". Add a route with this path, or name another one in "${key}".`));
    } else store.write(setting, path);
  }
}

/** Whether the phone has a configuration to go by. A full one may have lost a part of it. */
export function hasStoredRoutes(store: KeyValueStore): boolean {
  const { home, entrance, config, onboarding } = specialRouteKeys;
  return [home, entrance, config, onboarding].every(([setting]) => store.read(setting) !== undefined);
}

/** Their paths, as the stored configuration names them. */
export function readSpecialRoutes(store: KeyValueStore) {
  const path = (name: keyof typeof specialRouteKeys) => store.read(specialRouteKeys[name][0]);
  const offline = store.read(offlineSetting) ?? offlinePath;
  return {
    offline,
    /** The home page of people who are signed in. */
    home: path('home') ?? offline,
    /** The first page of everybody else. */
    entrance: path('entrance') ?? offline,
    /** Where people choose their language and country. */
    config: path('config') ?? offline,
    onboarding: path('onboarding') ?? offline,
    userDeleted: path('userDeleted') ?? '/delete',
    offlineData: path('offlineData') ?? '/core_offline',
    /** The shop may do without these. */
    onboardingValidation: path('onboardingValidation'),
    notificationPreference: path('notificationPreference'),
    analyticsIdentify: path('analyticsIdentify'),
  };
}

/** Whether shoppers begin on the page, signed in or not. An app without a configuration has no such page. */
export function isStartPage(path: string, store: KeyValueStore): boolean {
  const { home, entrance, offline } = readSpecialRoutes(store);
  return [home, entrance].includes(path) && path !== offline;
}

/** The page for those who have deleted their account ends the session, so only the app itself may open it. */
export function canLinkOpen(path: string, store: KeyValueStore): boolean {
  return path !== readSpecialRoutes(store).userDeleted;
}
