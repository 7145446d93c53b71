import { localTime } from '../../platform/localTime';
import { action } from '../actions/action';

const nothing = action({}, async () => undefined);

/** What concerns the app itself. */
export const actions = {
  /** Forgets the answers of the backend that the app could still use. */
  'action:clear_cache': action({}, async (_, { device }) => {
    await device.cache.clear();
  }),

  /** Closes the installed app. It fails in a window of the browser. */
  'action:close_app': action({}, async (_, { device }) => {
    device.closeWindow();
  }),

  /** Stores that the shopper has declined an update, and tells the backend when, with every request. */
  'action:dismiss_update': action({}, async (_, { device }) => {
    device.store.write('dismiss_update_date', localTime());
  }),

  /** Does nothing. Older documents may still name it. */
  'action:crash': nothing,

  /** Does nothing. Older documents may still name it. */
  'action:start_ux_analytics_recording': nothing,

  /** Does nothing. Older documents may still name it. */
  'action:stop_ux_analytics_recording': nothing,
};
