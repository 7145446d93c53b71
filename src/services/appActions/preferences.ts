import { parameter } from '../../engine/actions/parameters';
import type { Texts } from '../../network/dependencies';
import type { KeyValueStore } from '../../platform/keyValueStore';
import { isSettingProtectedFromPages, parseJsonArray } from '../../platform/settings';
import { required } from '../../records/codecs';
import { appAction, followingRequest, otherParameters } from '../actions/appAction';
import { callUrlOrReloadPage, reloadCurrentPage, reloadPage } from '../actions/loadPage';

/** How long "action:save_user_preferences_map" waits before it reloads the page. */
const reloadDelayMs = 500;

/** Actions that store the shopper's settings, and an action that changes the states of a page. */
export const actions = {
  /**
   * Stores one setting on the phone. Requests can contain stored settings: the parameter "user:tax" sends the setting
   * "tax".
   */
  'action:save_user_preference': appAction(
    {
      /** The name of the setting. */
      key: required(parameter.text()),
      /** The value to store. */
      value: required(parameter.text()),
      /** Reloads the page after the setting is stored. */
      shouldUpdate: parameter.boolean(false),
    },
    async ({ key, value, shouldUpdate }, app, { page, anotherCallFollows }) => {
      if (!isSettingProtectedFromPages(key)) app.device.store.write(key, value);
      return shouldUpdate && !anotherCallFollows ? reloadPage(page, app) : undefined;
    },
    { receivesForm: true },
  ),

  /**
   * Stores several settings on the phone: the action's own parameters, and everything that the shopper has filled in on
   * the page.
   */
  'action:save_user_preferences_map': appAction(
    {
      /** All other parameters are stored as settings, each under its own name. An empty text deletes the setting. */
      '*': otherParameters(),
      /** The name of a setting. If given, all values are stored together in this setting, as one JSON string. */
      zipName: parameter.text(),
      /** Reloads the page after the settings are stored. */
      shouldUpdate: parameter.boolean(false),
      /** Returns to the previous page after the settings are stored. */
      closePage: parameter.boolean(false),
      /** Marks all open pages as outdated. Each is reloaded when the shopper returns to it. */
      invalidateStack: parameter.boolean(false),
      /** Not stored. */
      contextId: parameter.text(),
      /** Not stored. */
      url: parameter.text(),
      /** Not stored. */
      type: parameter.text(),
    },
    async ({ '*': values, zipName, ...options }, { device, navigation, runOnPage }, { page, anotherCallFollows }) => {
      if (zipName === undefined) storeSettings(values, device.store);
      else if (!isSettingProtectedFromPages(zipName)) device.store.write(zipName, JSON.stringify(values));
      if (options.closePage) navigation.goBackOrCloseLowerPage(page);
      if (options.invalidateStack) navigation.markPagesOutdated({ keepTop: false });
      if (!options.shouldUpdate || anotherCallFollows) return;
      setTimeout(() => reloadCurrentPage({ runOnPage }, { skeleton: 'spinner' }), reloadDelayMs);
    },
    { receivesForm: true },
  ),

  /**
   * Saves the shopper's choice of a store or account. All open pages are reloaded, because their content depends on
   * this choice.
   */
  'action:save_selected_poc': appAction(
    {
      /** The id of the store or account. It is sent with every request as the header "x-poc-id". */
      pocId: required(parameter.text()),
      ...followingRequest,
    },
    async ({ pocId }, app, request) => {
      app.device.store.write('poc_id', pocId);
      app.navigation.markPagesOutdated({ keepTop: false });
      app.outsideServices().then((services) => services?.identifyOrForgetUser(), app.report);
      return callUrlOrReloadPage(request, app);
    },
    { receivesForm: true },
  ),

  /** Sets the same entry in several states at once. */
  'action:event_change_reaction_values': appAction(
    {
      /** The beginning of the states' ids. All states whose id begins with this text are changed. */
      contextIdPrefix: required(parameter.text()),
      /** The name of the entry to set in each state whose id begins with `contextIdPrefix`. */
      path: required(parameter.text()),
      /** The new value of the entry. */
      value: required(parameter.text()),
      /** Required, but not used. Any text is valid. */
      type: required(parameter.text()),
      /** Has no effect. */
      args: parameter.text(),
    },
    async ({ contextIdPrefix, path, value, type, args }, { engine }) => {
      if (!contextIdPrefix || !path || !value || !type) return;
      const ids = engine.states
        .listStatesCreatingMissing()
        .flatMap(({ id }) => (id?.startsWith(contextIdPrefix) ? id : []));
      const expression = { operation: 'set', value, args: parseJsonArray(args) } as const;
      engine.applyBindings(ids.map((targetId) => ({ targetId, path, expression })));
    },
  ),
};

/** Stores each value as a setting. An empty text deletes the setting. */
function storeSettings(values: Texts, store: KeyValueStore): void {
  for (const [key, value] of Object.entries(values)) {
    if (isSettingProtectedFromPages(key)) continue;
    if (value === '') store.remove(key);
    else store.write(key, value);
  }
}
