import type { Examples, PageDocument } from '../sample-backend/nodes';
import type { ActionCall } from '../src/engine/actions/actionCall';
import { CallQueue } from '../src/engine/actions/callQueue';
import { emptyResult } from '../src/engine/actions/response';
import { roles } from '../src/engine/actions/roles';
import { TestOverlays } from '../src/engine/overlays/testing';
import type { PageController } from '../src/engine/pages/PageController';
import { openPage } from '../src/engine/pages/testing';
import { registry } from './catalogue';

interface OpenExample {
  readonly page: PageController;
  readonly overlays: TestOverlays;
}

/**
 * Opens an example as the app would open a page. State and nodes can change, but requests go to `onForegroundCall`
 * instead of a server.
 */
export function openExampleWithFakeServer(
  example: Examples[string],
  onForegroundCall: (call: ActionCall) => void,
): OpenExample {
  const document = isPage(example) ? example : { type: 'page', body: [example].flat() };
  const overlays = new TestOverlays();
  const answer = (call: ActionCall) => {
    if (call.url === 'action:load_page') return { ...emptyResult, render: document };
    if (call.url === 'action:close_page') overlays.closeAll();
    // Requests in the background, such as the report that a page was viewed, are not shown.
    const isInBackground = roles[call.role].reportsFailure === 'never';
    if (!isInBackground) onForegroundCall(call);
    return emptyResult;
  };
  const queue = new CallQueue(async (calls) => calls.map(answer), console.error);
  const { page } = openPage({
    components: registry,
    showOverlay: overlays.showOverlay,
    queue,
    report: ({ type, error }) => console.error(type, error),
  });
  return { page, overlays };
}

export function isPage(example: Examples[string]): example is PageDocument {
  return 'body' in example;
}
