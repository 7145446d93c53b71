/*
 * Builds JSON documents for the developer tools: the list of requests with their details, the
 * configuration, and a card for an action. Small helpers wrap a type and its parameters into a
 * node, and the larger functions nest these nodes into pages. The functions keep no state; each
 * result depends on the arguments alone. Buttons don't call code directly but carry a navigation
 * that is marked with `isDebug`.
 */
import type { JsonMap } from '../records/kinds';
import type { NetworkLogEntry } from './requestLog';

/** The developers' own pages. They are documents like those of the backend, and all that they do are its actions. */

const node = (type: string, parameters: JsonMap): JsonMap => ({ type, parameters });
/**
 * `isDebug` comes after the given parameters, so a parameter of the same name can't override it.
 */
const debug = (url: string, parameters: JsonMap = {}) => ({
  type: 'navigation',
  url,
  parameters: { ...parameters, isDebug: 'true' },
});
const heading = (text: string) => node('text', { text, fontWeight: 'qx-font-weight-semibold' });
const button = (text: string, onTap: JsonMap) => node('button', { text, onTap });
const copyButton = (text: string) => button('COPY', debug('action:send_to_clipboard', { text }));
const padding = (child: JsonMap, sides: JsonMap) => node('padding', { ...sides, child });
const around = {
  paddingTop: 'qx-space-2',
  paddingBottom: 'qx-space-2',
  paddingLeft: 'qx-space-4',
  paddingRight: 'qx-space-4',
};
const above = { paddingTop: 'qx-space-2' };
const spread = (children: readonly JsonMap[]) => node('row', { mainAxisAlignment: 'spaceAround', children });
const textBlock = (text: string) =>
  node('column', { crossAxisAlignment: 'start', children: [padding(node('text', { text }), above)] });

/**
 * Returns only the parameters of a page. Whoever nests the page in an `openChild` adds the `type`
 * there.
 */
function page(title: string, children: readonly JsonMap[]): JsonMap {
  return {
    appBar: node('topNavigation', { title, semanticBack: 'Back' }),
    body: [node('listView', { shrink: true, children })],
    backgroundColor: 'qxColorNeutral10',
  };
}

/**
 * Each key and its value become one row of two cells, in the order of the object's keys: { Method:
 * 'GET' } gives a row with "Method" on the left and "GET" on the right.
 */
function table(rows: Readonly<Record<string, string>>): JsonMap {
  const cells = Object.entries(rows).map(([label, value]) => [
    node('tableCell', { label, alignment: 'left' }),
    node('tableCell', { label: value, alignment: 'right' }),
  ]);
  return node('table', { children: cells });
}

/** Where the app gets its configuration from, and a way to try another backend. */
export function environmentForm(address: string): JsonMap {
  const field = (formId: string, hintText: string, initialValue: string) =>
    node('inputText', { hintText, formId, initialValue, allowEmoji: false, paddingBottom: 'qx-space-4' });
  // The buttons have no parameters of their own. What the developer types is in these fields,
  // which are in the same form as the buttons.
  const fields = [field('newUrl', 'Environment url', address), field('header', 'header', '')];
  const buttons = [button('Ephemeral', debug('action:update_base_url')), button('Logout', debug('action:logout'))];
  return padding(node('form', { children: [...fields, spread(buttons)] }), around);
}

/** All requests, the latest first. */
export function requestsPage(entries: readonly NetworkLogEntry[], address: string): JsonMap {
  // `toReversed` makes a copy, so the log's own list stays in its order, oldest first. Each row is
  // followed by a divider: two entries give four nodes.
  const rows = entries.toReversed().flatMap((entry) => [requestRow(entry), node('divider', {})]);
  return page('Requests', [environmentForm(address), ...rows]);
}

/**
 * The row shows a summary while it is closed. The page with all details is built together with the
 * row, not when it is opened, so opening it needs nothing from the log.
 */
function requestRow(entry: NetworkLogEntry): JsonMap {
  const { statusCode, method, url, milliseconds } = entry;
  // Everything outside 200 to 299 gets the error colour. This includes a redirect such as 302 and
  // the -1 of a request without a response.
  const isGood = statusCode >= 200 && statusCode <= 299;
  const texts = [
    heading(`${method}: ${new URL(url).pathname}`),
    padding(node('text', { text: `Time: ${milliseconds} ms` }), above),
  ];
  const status = node('text', {
    text: String(statusCode),
    align: 'center',
    color: isGood ? 'qx-color-semantic-success-text' : 'qx-color-semantic-error-text',
    fontWeight: 'qx-font-weight-semibold',
  });
  const row = node('row', {
    children: [node('expanded', { child: node('column', { crossAxisAlignment: 'start', children: texts }) }), status],
  });
  return node('openContainer', {
    closedChild: padding(row, around),
    openChild: { type: '', parameters: requestPage(entry) },
  });
}

function requestPage(entry: NetworkLogEntry): JsonMap {
  const { method, url, statusCode, contentLength, milliseconds } = entry;
  const body = indented(entry.responseBody);
  const info = {
    Method: method,
    Code: String(statusCode),
    'Content length': `${contentLength} B`,
    'Elapsed time': `${milliseconds} ms`,
  };
  // `copied` is separate from the content, because the tile "Request info" shows a table but
  // copies just the URL.
  const tile = (title: string, copied: string, child: readonly JsonMap[]) =>
    node('expansionTile', {
      title: heading(title),
      leading: copyButton(copied),
      collapsedIconColor: 'qx-color-neutral-100',
      children: child,
    });
  // The keys are the titles of the tiles, in this order. The request body is shown as it was
  // recorded, the other texts with indentation.
  const texts = {
    'Request headers': indented(entry.requestHeaders),
    'Request body': entry.requestBody,
    'Response headers': indented(entry.responseHeaders),
    Body: body,
  };
  return page('Request', [
    editorControls(body),
    tile('Request info', url, [padding(node('text', { text: url }), above), padding(table(info), around)]),
    ...Object.entries(texts).map(([title, text]) => tile(title, text, [textBlock(text)])),
  ]);
}

/** A page's document can be shown again, as it came or changed. */
function editorControls(content: string): JsonMap {
  // This button passes no `page_content`, because the text area next to it has that name as its
  // `formId`. The button outside the editor has no such field, so it carries the content itself.
  const editor = node('form', {
    children: [
      padding(node('inputTextArea', { initialValue: content, formId: 'page_content' }), above),
      spread([button('Apply UI', debug('update_page')), copyButton(content)]),
    ],
  });
  return spread([
    button('Apply UI', debug('update_page', { page_content: content })),
    node('openContainer', {
      middleColor: 'qx-custom-component-surface',
      closedChild: padding(heading('Edit UI'), around),
      openChild: { type: 'page', parameters: page('Edit UI', [editor, node('sizedBox', { height: 40 })]) },
    }),
  ]);
}

/** What the app was configured with. */
export function configurationPage(sections: JsonMap): JsonMap {
  // The text that is shown is also the one that the button copies.
  const tiles = Object.entries(sections).map(([name, section]) => {
    const text = JSON.stringify(section, null, 2);
    return node('expansionTile', { title: heading(name), leading: copyButton(text), children: [textBlock(text)] });
  });
  return page('Configuration', tiles);
}

/**
 * What a card tells about one action. It isn't the engine's `ActionEvent`, which describes a tap
 * or another input. `eventCard` formats nothing, so a unit must already be part of `elapsed`.
 */
export interface ActionEvent {
  readonly type: string;
  readonly name: string;
  readonly url: string;
  readonly elapsed: string;
  readonly time: string;
  readonly detail: string;
}

/** The latest action on a small card, which opens to tell more. */
export function eventCard({ type, name, url, elapsed, time, detail }: ActionEvent): JsonMap {
  const event = { 'Event type': type, 'Event name': name, 'Event Url': url, 'Elapsed time': elapsed, Time: time };
  const screen = { 'Screen path': '', 'Screen Url': '', Skeleton: '' };
  const tile = (title: string, rows: Readonly<Record<string, string>>, text: string) =>
    node('expansionTile', { title: heading(title), children: [table(rows), textBlock(text)] });
  return node('openContainer', {
    transitionType: 'fade',
    transitionDuration: 300,
    closedChild: node('column', {
      mainAxisSize: 'min',
      crossAxisAlignment: 'start',
      children: [heading(name), node('text', { text: elapsed, fontSize: 'qx-font-size-2' })],
    }),
    openChild: {
      type: 'page',
      parameters: page('Event', [tile('Event info', event, detail), tile('Screen info', screen, '')]),
    },
  });
}

/**
 * Parses a JSON text and writes it again with an indentation of two spaces. A text that isn't
 * JSON, such as an HTML page, makes the parser throw.
 */
function indented(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), null, 2);
  } catch {
    // An empty text instead of an error keeps one unreadable response from breaking the whole
    // list, because `requestsPage` builds the details of every entry.
    return '';
  }
}
