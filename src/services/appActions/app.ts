import { currentLocalIsoDateTime } from '../../platform/currentLocalIsoDateTime';
import { appAction } from '../actions/appAction';

const doNothing = appAction({}, async () => undefined);

/** Actions that affect the whole app and not only one page, such as clearing its cache. */
export const actions = {
  /** Deletes all responses that the app has cached. */
  'action:clear_cache': appAction({}, async (_, { device }) => {
    await device.fileCache.deleteAllAndRefuseOlder();
  }),

  /** Closes the installed app. The action fails in a browser tab. */
  'action:close_app': appAction({}, async (_, { device }) => {
    device.closeWindowOrThrow();
  }),

  /**
   * Stores the time at which the shopper declined an update of the app. All later requests send this time to the
   * backend.
   */
  'action:dismiss_update': appAction({}, async (_, { device }) => {
    device.store.write('dismiss_update_date', currentLocalIsoDateTime());
  }),

  /** Does nothing. It is kept so that older documents that still call this action don't fail. */
  'action:crash': doNothing,

  /** Does nothing. It is kept so that older documents that still call this action don't fail. */
  'action:start_ux_analytics_recording': doNothing,

  /** Does nothing. It is kept so that older documents that still call this action don't fail. */
  'action:stop_ux_analytics_recording': doNothing,
};
