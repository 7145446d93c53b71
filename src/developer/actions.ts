import { parameter } from '../engine/actions/parameters';
import { required } from '../records/codecs';
import { type AppAction, appAction } from '../services/actions/appAction';
import { deleteShopperDataAndRestart } from '../services/session/signOut';
import type { DeveloperTools } from './developerTools';

/** How long to wait for the developer pages to close. */
const closeDelayMs = 1000;

/** The app actions that exist only in builds with developer tools. */
export const createDeveloperActions = ({
  requests,
  chosenBackend,
}: DeveloperTools): Readonly<Record<string, AppAction>> => ({
  /** Clears the list of requests in the developer tools. Only builds with developer tools have this action. */
  'action:clear_log_list': appAction({}, async () => {
    requests.clear();
  }),

  /**
   * Restarts the app with another configuration, which is used until the app is closed. Only builds with developer
   * tools have this action.
   */
  'action:update_base_url': appAction(
    {
      /** The URL of the configuration. It must begin with "http://" or "https://". */
      newUrl: required(parameter.text()),
      /** A text to send with every request as the header "x-service-id". */
      header: parameter.text(''),
    },
    async ({ newUrl, header }, app) => {
      const address = newUrl.trim();
      if (!/^https?:\/\/\w/.test(address)) {
        app.messages.showOrPostpone({ type: 'banner', style: 'error', message: `"${address}" is no web address.` });
        return;
      }
      chosenBackend.configurationUrl = address;
      chosenBackend.serviceId = header;
      return deleteShopperDataAndRestart(app);
    },
  ),

  /** Replaces the document of the page that was open before the developer pages. */
  update_page: appAction({ page_content: parameter.text('') }, async ({ page_content }, app) => {
    const problem = findJsonError(page_content);
    if (problem) {
      // The editor stays open, so that the typed text isn't lost.
      app.messages.showOrPostpone({ type: 'banner', style: 'error', message: problem });
      return;
    }
    app.navigation.closeOverlays();
    setTimeout(() => {
      app.runOnPage({ type: 'navigation', action: 'action:update_page_content', parameters: { page_content } });
    }, closeDelayMs);
  }),
});

/** Returns the browser's error message, which says where the JSON is wrong. */
function findJsonError(document: string): string | undefined {
  try {
    JSON.parse(document);
    return undefined;
  } catch (error) {
    return String(error);
  }
}
