import { parameter } from '../../engine/actions/parameters';
import { isSecret, listIn } from '../../platform/settings';
import { required } from '../../records/kinds';
import { action, formAction, next, others } from '../actions/action';
import { fetchOrReload, reloadPage, reloadTop } from '../actions/loading';

/** What the app keeps of the shopper's choices, and a page of its state. */
export const actions = {
  /** Stores one choice of the shopper. */
  'action:save_user_preference': formAction(
    {
      key: required(parameter.text()),
      value: required(parameter.text()),
      /** Loads the page again. */
      shouldUpdate: parameter.truth(false),
    },
    async ({ key, value, shouldUpdate }, app, { page, isFollowed }) => {
      if (!isSecret(key)) app.device.store.write(key, value);
      return shouldUpdate && !isFollowed ? reloadPage(page, app) : undefined;
    },
  ),

  /** Stores many choices at once, and all that the shopper has filled in. */
  'action:save_user_preferences_map': formAction(
    {
      /** Each is stored under its own key. An empty text removes what is stored there. */
      '*': others(),
      /** Stores all of them under this key instead, as one JSON text. */
      zipName: parameter.text(),
      /** Loads the page again. */
      shouldUpdate: parameter.truth(false),
      /** Goes back to the page before this one. */
      closePage: parameter.truth(false),
      /** Lets all open pages load again when they are next seen. */
      invalidateStack: parameter.truth(false),
      /** Is not stored. */
      contextId: parameter.text(),
      /** Is not stored. */
      url: parameter.text(),
      /** Is not stored. */
      type: parameter.text(),
    },
    async ({ '*': choices, zipName, ...given }, { device, navigation, runOnPage }, { page, isFollowed }) => {
      if (zipName === undefined) {
        for (const [key, value] of Object.entries(choices).filter(([name]) => !isSecret(name))) {
          if (value === '') device.store.remove(key);
          else device.store.write(key, value);
        }
      } else if (!isSecret(zipName)) {
        device.store.write(zipName, JSON.stringify(choices));
      }
      if (given.closePage) navigation.backFrom(page);
      if (given.invalidateStack) navigation.invalidate({ keepTop: false });
      if (!given.shouldUpdate || isFollowed) return;
      setTimeout(() => reloadTop({ runOnPage }, { skeleton: 'spinner' }), 500);
    },
  ),

  /** Stores the point of contact that the shopper has chosen. Every page depends on it, so all of them load again. */
  'action:save_selected_poc': formAction(
    { pocId: required(parameter.text()), ...next },
    async ({ pocId }, app, request) => {
      app.device.store.write('poc_id', pocId);
      app.navigation.invalidate({ keepTop: false });
      app.outside().then((services) => services?.identify(), app.report);
      return fetchOrReload(request, app);
    },
  ),

  /** Gives an entry of many states another value. */
  'action:event_change_reaction_values': action(
    {
      /** What the ids of the states begin with. */
      contextIdPrefix: required(parameter.text()),
      /** The entry's name. */
      path: required(parameter.text()),
      value: required(parameter.text()),
      /** Any text. */
      type: required(parameter.text()),
      /** A JSON list that goes along with the value. */
      args: parameter.text(),
    },
    async ({ contextIdPrefix, path, value, type, args }, { engine }) => {
      if (!contextIdPrefix || !path || !value || !type) return;
      const ids = engine.states.all().flatMap(({ id }) => (id?.startsWith(contextIdPrefix) ? id : []));
      const expression = { operation: 'set', value, args: listIn(args) } as const;
      engine.applyReactions(ids.map((targetId) => ({ targetId, path, expression })));
    },
  ),
};
