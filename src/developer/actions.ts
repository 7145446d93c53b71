import { parameter } from '../engine/actions/parameters';
import { required } from '../records/codecs';
import { type AppAction, appAction } from '../services/actions/appAction';
import { signOut } from '../services/session/signOut';
import type { DeveloperTools } from './developerTools';

/** So long the developers' pages need to close, in milliseconds. */
const closeDelayMs = 1000;

/** What only builds with developer tools do. */
export const developerActions = ({ requests, choice }: DeveloperTools): Readonly<Record<string, AppAction>> => ({
  /** Clears the list of requests in the developer tools. Only builds with developer tools have this action. */
  'action:clear_log_list': appAction({}, async () => {
    requests.clear();
  }),

  /**
   * Restarts the app with another configuration, until it is closed. Only builds with developer tools have this action.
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
        app.messages.show({ type: 'banner', style: 'error', message: `"${address}" is no web address.` });
        return;
      }
      Object.assign(choice, { configurationAddress: address, serviceId: header });
      return signOut(app);
    },
  ),

  /** Puts a document in the place of the page that lies below the developers' pages. */
  update_page: appAction({ page_content: parameter.text('') }, async ({ page_content }, app) => {
    const problem = findJsonError(page_content);
    if (problem) {
      // The editor stays, with all that was typed into it.
      app.messages.show({ type: 'banner', style: 'error', message: problem });
      return;
    }
    app.navigation.closeOverlays();
    setTimeout(() => {
      app.runOnPage({ type: 'navigation', action: 'action:update_page_content', parameters: { page_content } });
    }, closeDelayMs);
  }),
});

/** Developers want to see where their own document is broken. */
function findJsonError(document: string): string | undefined {
  try {
    JSON.parse(document);
    return undefined;
  } catch (error) {
    return String(error);
  }
}
