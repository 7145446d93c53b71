import { emptyResult, unansweredResult } from '../../engine/actions/response';
import { localTime } from '../../platform/localTime';
import { signOut } from '../session/signOut';
import type { AppAction } from './action';
import { showConfirmation } from './confirmation';
import type { Handler } from './handler';
import { fetchOrReload, loadPage, reloadPage, updatePageContent, updatePageParameters } from './loading';
import { changeCountry, changeLanguage, changeLocale } from './locale';
import { changeReactionValues, savePreference, savePreferences, saveSelectedPoc } from './preferences';

/** Few pages ask for it. It loads with the first that does. */
function later<Name extends string>(load: () => Promise<Readonly<Record<Name, Handler>>>, name: Name): Handler {
  return async (request, app) => (await load())[name](request, app);
}
const files = () => import('./files');
const consent = () => import('./consent');
const tracking = () => import('./tracking');
const nothing: Handler = async () => undefined;

const actionFiles = import.meta.glob<Readonly<Record<string, AppAction>>>(['../appActions/*.ts', '!**/*.test.ts'], {
  import: 'actions',
});
const actionNames = import.meta.glob<string[]>(['../appActions/*.ts', '!**/*.test.ts'], {
  eager: true,
  import: 'default',
  query: '?types',
});

/** Loads the action's file when a page first asks for it. Without a network there is no answer, as of the backend. */
function loaded(file: string, name: string): Handler {
  return async (request, app) => {
    const actions = await actionFiles[file]?.().catch(app.report);
    return actions ? actions[name]?.run(request, app) : unansweredResult;
  };
}

/** What pages can ask the app for by name. */
export const handlers: Readonly<Record<string, Handler>> = {
  ...Object.fromEntries(
    Object.entries(actionNames).flatMap(([file, own]) => own.map((name) => [name, loaded(file, name)] as const)),
  ),
  'action:logout': signOut,
  async 'action:open_oauth_journey'(request, app) {
    // By the time its code has come, the shopper may have turned back.
    const page = app.navigation.current?.id;
    return (await import('../session/journey')).openJourney(request, app, page);
  },
  'action:refresh_token': later(() => import('../session/startSession'), 'refreshToken'),
  'action:reload_page': reloadPage,
  'action:load_page': loadPage,
  'action:fetch_or_reload': fetchOrReload,
  'action:update_page_parameters': updatePageParameters,
  'action:update_page_content': updatePageContent,
  'action:close_page': async (_, { navigation }) => void navigation.back(),
  'Galvor:popScreen': async (_, { navigation }) => void navigation.closeOverlays(),
  'action:clear_cache': async (_, { device }) => void (await device.cache.clear()),
  'action:change_country': changeCountry,
  'action:change_language': changeLanguage,
  'action:change_locale': changeLocale,
  'action:save_user_preference': savePreference,
  'action:save_user_preferences_map': savePreferences,
  'action:save_selected_poc': saveSelectedPoc,
  'action:event_change_reaction_values': changeReactionValues,
  'action:register_for_push': later(() => import('./push'), 'registerForPush'),
  'action:get_image': later(files, 'pickPicture'),
  'action:get_video': later(files, 'pickFilm'),
  'action:get_image_and_upload': later(files, 'pickAndUpload'),
  'action:download_file': later(files, 'downloadFile'),
  'action:close_app': async (_, { device }) => void device.closeWindow(),
  'action:dismiss_update': async (_, { device }) => void device.store.write('dismiss_update_date', localTime()),
  'action:change_tracking_permission': later(consent, 'askForTracking'),
  'action:enable_tracking_permission': later(consent, 'answerTracking'),
  'action:change_privacy_permission': later(consent, 'changeConsent'),
  'action:change_notification_channel_permission': later(consent, 'changePreferences'),
  'action:update_all_notification_preferences': later(consent, 'chooseAllPreferences'),
  'action:track_event': later(tracking, 'trackEvent'),
  'action:identify': later(tracking, 'identify'),
  'action:update_user_properties': later(tracking, 'updateUser'),
  'action:action_confirmation': showConfirmation,
  'action:show_custom_alert': async ({ parameters = {} }) => ({
    ...emptyResult,
    customAppAlert: parameters.alertPayload,
  }),
  // Documents may still name them.
  'action:crash': nothing,
  // Only builds with developer tools keep a log, and talk to other backends.
  'action:clear_log_list': nothing,
  'action:update_base_url': nothing,
  'action:start_ux_analytics_recording': nothing,
  'action:stop_ux_analytics_recording': nothing,
};
