import type { ActionRequest, AppParts, Handler } from '../services/actions/handler';
import { useOtherBackend } from './otherBackend';
import type { DeveloperTools } from './tools';

/** So long the developers' pages need to close, in milliseconds. */
const pause = 1000;

export function developerHandlers({ requests, choice }: DeveloperTools): Readonly<Record<string, Handler>> {
  return {
    update_page: updatePage,
    'action:clear_log_list': async () => void requests.clear(),
    'action:update_base_url': (request, app) => useOtherBackend(request, app, choice),
  };
}

/** Puts a document in the place of the page that lies below the developers' pages. */
async function updatePage({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  const { page_content = '' } = parameters;
  const problem = problemOf(page_content);
  if (problem) {
    // The editor stays, with all that was typed into it.
    app.messages.show({ type: 'banner', style: 'error', message: problem });
    return;
  }
  app.navigation.closeOverlays();
  setTimeout(() => {
    app.runOnPage({ type: 'navigation', action: 'action:update_page_content', parameters: { page_content } });
  }, pause);
}

function problemOf(document: string): string | undefined {
  try {
    JSON.parse(document);
    return undefined;
  } catch (error) {
    return String(error);
  }
}
