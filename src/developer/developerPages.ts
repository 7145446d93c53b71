/*
 * Builds JSON documents for the requests, the configuration and the events out of small helpers
 * that return plain nodes. The log entries and sections come in as arguments, and nothing is
 * fetched or stored here, so a page shows the state at the time it was built. Lists nest the
 * detail page of each entry inside its row. Whatever a button needs later travels in the
 * parameters of its action or comes from the form around it, and code elsewhere runs that action.
 */
import type { JsonMap } from '../records/codecs';
import type { AnsweredAction } from './eventLog';
import type { NetworkLogEntry } from './requestLog';

/**
 * The pages of the developer tools. They are written in the same JSON format as the pages that a backend sends, and
 * their buttons run normal actions.
 */

const node = (type: string, parameters: JsonMap): JsonMap => ({ type, parameters });
/**
 * The flag is the text 'true', not a boolean, and stands last, so that it wins over a parameter of
 * the same name.
 */
const debugAction = (url: string, parameters: JsonMap = {}) => ({
  type: 'navigation',
  url,
  parameters: { ...parameters, isDebug: 'true' },
});
const heading = (text: string) => node('text', { text, fontWeight: 'qx-font-weight-semibold' });
const button = (text: string, onTap: JsonMap) => node('button', { text, onTap });
/**
 * The text is fixed when the page is built: the button copies exactly this string, whatever is
 * typed on the page later.
 */
const copyButton = (text: string) => button('COPY', debugAction('action:send_to_clipboard', { text }));
const padding = (child: JsonMap, sides: JsonMap) => node('padding', { ...sides, child });
const contentPadding = {
  paddingTop: 'qx-space-2',
  paddingBottom: 'qx-space-2',
  paddingLeft: 'qx-space-4',
  paddingRight: 'qx-space-4',
};
const topPadding = { paddingTop: 'qx-space-2' };
const rowWithSpaceAround = (children: readonly JsonMap[]) =>
  node('row', { mainAxisAlignment: 'spaceAround', children });
const textBlock = (text: string) =>
  node('column', { crossAxisAlignment: 'start', children: [padding(node('text', { text }), topPadding)] });
/**
 * The entries of `more` come last and can therefore replace the defaults before them.
 */
const tile = (title: string, children: readonly JsonMap[], more: JsonMap = {}) =>
  node('expansionTile', { title: heading(title), expandedCrossAxisAlignment: 'stretch', children, ...more });
/**
 * Without `children`, the tile shows the same text that its button copies. A caller that passes
 * its own children can show more than is copied: "Request info" copies only the URL, but also
 * shows a table.
 */
const tileToCopy = (title: string, text: string, children = [textBlock(text)]) =>
  tile(title, children, { leading: copyButton(text), collapsedIconColor: 'qx-color-neutral-100' });

function createPage(title: string, children: readonly JsonMap[]): JsonMap {
  return {
    appBar: node('topNavigation', { title, semanticBack: 'Back' }),
    body: [node('listView', { shrink: true, children })],
    backgroundColor: 'qxColorNeutral10',
  };
}

function createTable(rows: Readonly<Record<string, string>>): JsonMap {
  // Each row is an array of two cells, so the table gets an array of arrays. { Method: 'GET' }
  // becomes one row with "Method" on the left and "GET" on the right.
  const cells = Object.entries(rows).map(([label, value]) => [
    node('tableCell', { label, alignment: 'left' }),
    node('tableCell', { label: value, alignment: 'right' }),
  ]);
  return node('table', { children: cells });
}

/** Shows the URL of the configuration, and lets developers try another backend. */
function environmentForm(configurationUrl: string): JsonMap {
  const field = (formId: string, hintText: string, initialValue: string) =>
    node('inputText', { hintText, formId, initialValue, allowEmoji: false, paddingBottom: 'qx-space-4' });
  // The ids are a contract with useOtherBackend, which reads the parameters `newUrl` and `header`.
  // Renaming one here without the other would leave that value empty there.
  const fields = [field('newUrl', 'Environment url', configurationUrl), field('header', 'header', '')];
  const buttons = [
    button('Ephemeral', debugAction('action:update_base_url')),
    button('Logout', debugAction('action:logout')),
  ];
  return padding(node('form', { children: [...fields, rowWithSpaceAround(buttons)] }), contentPadding);
}

/** Lists all requests, the latest first. */
export function createRequestsPageWithEnvironmentForm(
  entries: readonly NetworkLogEntry[],
  configurationUrl: string,
): JsonMap {
  return createPage('Requests', [environmentForm(configurationUrl), ...mapLatestFirst(entries, requestRow)]);
}

function mapLatestFirst<T>(entries: readonly T[], row: (entry: T) => JsonMap): readonly JsonMap[] {
  // The logs keep their oldest entry first. toReversed returns a copy, which matters because
  // reversing in place would change the order of the log itself. The entries a, b become b,
  // divider, a, divider.
  return entries.toReversed().flatMap((entry) => [row(entry), node('divider', {})]);
}

function requestRow(entry: NetworkLogEntry): JsonMap {
  const { statusCode, method, url, milliseconds } = entry;
  // A request without a response is logged with the status -1, so it gets the error colour, as do
  // redirects and other codes outside 200 to 299.
  const isGood = statusCode >= 200 && statusCode <= 299;
  // The heading leaves out the host and the query; the full URL is on the detail page. The URL
  // must be absolute, because new URL throws otherwise, and then the whole list can't be built.
  const texts = [
    heading(`${method}: ${new URL(url).pathname}`),
    padding(node('text', { text: `Time: ${milliseconds} ms` }), topPadding),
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
  // The detail page is built together with the row, not when it is opened, so building the list
  // formats the bodies of all entries.
  return node('openContainer', {
    closedChild: padding(row, contentPadding),
    openChild: node('page', createRequestPage(entry)),
  });
}

function createRequestPage(entry: NetworkLogEntry): JsonMap {
  const { method, url, statusCode, contentLength, milliseconds } = entry;
  // This is empty if the response isn't JSON, for example an HTML error page. The "Body" tile and
  // the editor then start empty, too.
  const body = formatJson(entry.responseBody);
  const info = {
    Method: method,
    Code: String(statusCode),
    'Content length': `${contentLength} B`,
    'Elapsed time': `${milliseconds} ms`,
  };
  // The keys become the titles of the tiles, in this order. The request body is shown as it was
  // logged, because it needn't be JSON.
  const texts = {
    'Request headers': formatJson(entry.requestHeaders),
    'Request body': entry.requestBody,
    'Response headers': formatJson(entry.responseHeaders),
    Body: body,
  };
  return createPage('Request', [
    editorControls(body),
    tileToCopy('Request info', url, [
      padding(node('text', { text: url }), topPadding),
      padding(createTable(info), contentPadding),
    ]),
    ...Object.entries(texts).map(([title, text]) => tileToCopy(title, text)),
  ]);
}

/**
 * An editor for the document of a response, with buttons that show the document as a page, either as received or as
 * edited.
 */
function editorControls(content: string): JsonMap {
  const editor = node('inputTextArea', {
    initialValue: content,
    formId: 'page_content',
    // Emojis are allowed, because the document may contain some. The height is limited, so that the buttons below the
    // editor stay visible.
    allowEmoji: true,
    styleOverrides: { maxLines: 18 },
  });
  // The form adds the edited document to the action, as `page_content`.
  const showEditedButton = button('Apply UI', debugAction('update_page'));
  const form = node('form', {
    children: [padding(editor, topPadding), rowWithSpaceAround([showEditedButton, copyButton(content)])],
  });
  // This button stands outside the form, so it has to bring the document itself, and edits don't
  // affect it. With empty content, updatePage shows an error banner and leaves the developer pages
  // open.
  const showReceivedButton = button('Apply UI', debugAction('update_page', { page_content: content }));
  const openEditorButton = node('openContainer', {
    middleColor: 'qx-custom-component-surface',
    closedChild: padding(heading('Edit UI'), contentPadding),
    openChild: node('page', createPage('Edit UI', [form, node('sizedBox', { height: 40 })])),
  });
  return rowWithSpaceAround([showReceivedButton, openEditorButton]);
}

/** Shows the configuration that the app uses, section by section. */
export function createPageShowingConfigurationJson(sections: JsonMap): JsonMap {
  // Nothing is masked here, and each section can be both read and copied, so the caller has to
  // mask secrets first.
  return createPage(
    'Configuration',
    Object.entries(sections).map(([name, section]) => tileToCopy(name, JSON.stringify(section, null, 2))),
  );
}

/** Lists all actions, the latest first. */
export function createEventsPage(events: readonly AnsweredAction[]): JsonMap {
  return createPage('Events', mapLatestFirst(events, eventRow));
}

function eventRow(event: AnsweredAction): JsonMap {
  const { name, url, elapsed, time, detail } = event;
  // Actions whose URL begins with "action:" use it as their name, so it isn't repeated below the
  // heading. "/cart" with the detail "{}" gives "/cart {}", while "action:logout" gives just "{}",
  // because trim removes the leading space.
  const urlAndDetail = `${url === name ? '' : url} ${detail.replace(/\s+/g, ' ')}`.trim();
  // "2026-12-30T16:28:05.123Z" becomes "16:28:05.123".
  const timeOfDay = time.slice(11, 23);
  const texts = [
    heading(name),
    node('text', { text: urlAndDetail, maxLines: 2 }),
    node('text', { text: `${timeOfDay}, ${elapsed}` }),
  ];
  return node('openContainer', {
    transitionType: 'fade',
    transitionDuration: 300,
    closedChild: padding(node('column', { crossAxisAlignment: 'start', children: texts }), contentPadding),
    openChild: node('page', createEventPage(event)),
  });
}

/**
 * The card of the overlay opens this page directly for the latest event, without the list. The
 * detail stands below the table as a block of its own, because it is JSON of several lines.
 */
export function createEventPage({ type, name, url, elapsed, time, detail }: AnsweredAction): JsonMap {
  const event = { 'Event type': type, 'Event name': name, 'Event Url': url, 'Elapsed time': elapsed, Time: time };
  const screen = { 'Screen path': '', 'Screen Url': '', Skeleton: '' };
  return createPage('Event', [
    tile('Event info', [createTable(event), textBlock(detail)]),
    tile('Screen info', [createTable(screen), textBlock('')]),
  ]);
}

/**
 * Parses the text and writes it anew with an indent of two spaces. The result can therefore differ
 * from what was received in more than its spacing: of duplicate keys, only the last remains.
 */
function formatJson(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text), null, 2);
  } catch {
    // One body that isn't JSON must not keep the whole list of requests from being built.
    return '';
  }
}
