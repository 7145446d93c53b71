import { emptyResult } from '../../engine/actions/response';
import { signOut } from '../session/signOut';
import { showConfirmation } from './confirmation';
import type { Handler } from './handler';
import { fetchOrReload, loadPage, reloadPage, updatePageContent, updatePageParameters } from './loading';
import { changeCountry, changeLanguage, changeLocale } from './locale';
import { changeReactionValues, savePreference, savePreferences, saveSelectedPoc } from './preferences';

/** What pages can ask the app for by name. */
export const handlers: Readonly<Record<string, Handler>> = {
  'action:logout': signOut,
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
  'action:action_confirmation': showConfirmation,
  'action:show_custom_alert': async ({ parameters = {} }) => ({
    ...emptyResult,
    customAppAlert: parameters.alertPayload,
  }),
};
