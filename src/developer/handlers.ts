import type { ActionRequest, AppParts, Handler } from '../services/actions/handler';
import type { RequestLog } from './requestLog';

/** So long the developers' pages need to close, in milliseconds. */
const pause = 1000;

export function developerHandlers(requests: RequestLog): Readonly<Record<string, Handler>> {
  return {
    update_page: updatePage,
    'action:clear_log_list': async () => void requests.clear(),
  };
}

/** Puts a document in the place of the page that lies below the developers' pages. */
async function updatePage({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  const { page_content = '' } = parameters;
  app.navigation.closeOverlays();
  setTimeout(() => {
    app.runOnPage({ type: 'navigation', action: 'action:update_page_content', parameters: { page_content } });
  }, pause);
}
