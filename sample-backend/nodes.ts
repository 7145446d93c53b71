/** A node of a page document. The functions in this file create the most common types of node. */
export interface PageNode {
  readonly type: string;
  readonly key?: string;
  readonly scrollKey?: string;
  readonly parameters?: Readonly<Record<string, unknown>>;
}

/** A document for a whole page: the scrolling body, and properties such as `appBar` and `bottomBar`. */
export interface PageDocument {
  readonly type: 'page';
  readonly body: readonly PageNode[];
  readonly [key: string]: unknown;
}

/**
 * The examples of a component or an action in the manual, by caption. An example is a node, a list of nodes, or a whole
 * page for components that need one, such as bars.
 */
export type Examples = Readonly<Record<string, PageNode | readonly PageNode[] | PageDocument>>;

/** The examples of several actions, by the name of the action. */
export type ActionExamples = Readonly<Record<string, Examples>>;

type Parameters = Readonly<Record<string, unknown>>;

export function node(type: string, parameters: Parameters = {}, key?: string): PageNode {
  return { type, ...(key ? { key } : {}), parameters };
}

/** Nodes below each other, each as wide as the column. */
export const column = (children: readonly PageNode[], parameters: Parameters = {}) =>
  node('column', { crossAxisAlignment: 'stretch', mainAxisSize: 'min', ...parameters, children });

export const row = (children: readonly PageNode[], parameters: Parameters = {}) =>
  node('row', { ...parameters, children });

/** Nodes next to each other, which continue on the next line when there is no more space. */
export const wrap = (children: readonly PageNode[], parameters: Parameters = {}) =>
  node('wrap', { spacing: 8, runSpacing: 8, crossAxisAlignment: 'center', ...parameters, children });

export const expanded = (child: PageNode) => node('expanded', { child });

/** Empty space between the nodes of a column, in pixels. */
export const verticalSpace = (height: number) => node('sizedBox', { width: 0, height });

/** Empty space between the nodes of a row, in pixels. */
export const horizontalSpace = (width: number) => node('sizedBox', { width, height: 0 });

/** Puts a separator between all nodes: `between(verticalSpace(12), cards)`. */
export const between = (separator: PageNode, nodes: readonly PageNode[]) =>
  nodes.flatMap((item, index) => (index === 0 ? [item] : [separator, item]));

export const text = (words: string, parameters: Parameters = {}) => node('text', { text: words, ...parameters });

export const heading = (words: string, parameters: Parameters = {}) =>
  text(words, {
    fontFamily: 'qx-font-family-heading',
    fontWeight: 'qx-font-weight-semibold',
    fontSize: 'qx-font-size-5',
    lineHeight: 'qx-font-line-height-6',
    ...parameters,
  });

export const note = (words: string, parameters: Parameters = {}) =>
  text(words, {
    fontSize: 'qx-font-size-2',
    lineHeight: 'qx-font-line-height-5',
    color: 'qx-color-interface-label-secondary',
    ...parameters,
  });

/** A short text on a grey background with round corners. */
export const chip = (words: string, parameters: Parameters = {}) =>
  node('container', {
    padding: '12,6,12,6',
    decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
    child: text(words),
    ...parameters,
  });

/** A box with a title and a note. */
export const panel = (title: string, words: string) =>
  node('container', {
    padding: '16',
    decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('column', {
      crossAxisAlignment: 'start',
      children: [text(title, { fontWeight: 'qx-font-weight-semibold' }), note(words)],
    }),
  });

/** One of the sample shop's pictures, such as "cola", with a width of 64 pixels. */
export const smallPicture = (name: string) =>
  node('sizedBox', { width: 64, height: 64, child: node('image', { path: `/api/pictures/${name}.svg` }) });

/** A node with a border around it, which makes its size visible. */
export const frame = (child: PageNode, parameters: Parameters = {}) =>
  node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    ...parameters,
    child,
  });

/** An action that opens a page of the app. */
export const openPageAction = (url: string) => ({ type: 'navigation', url });

/** Replaces the node that has the same `nodeId` on the current page. */
export const replaceSameNode = (widget: PageNode) => ({ targetNodeId: widget.parameters?.nodeId, widget });

/**
 * Declares a state with these entries, for the `context` of a node. `bindToEntry` then shows an entry in a property,
 * and `setEntry` changes an entry.
 */
export const declareState = (id: string, entries: Parameters) => ({
  id,
  contextData: Object.entries(entries).map(([path, value]) => ({ path, value })),
});

/** Binds a property to an entry of the page's state. The initial value is in `value`, or in `values` if it is a list. */
export const bindToEntry = (path: string, value: unknown) => ({
  [Array.isArray(value) ? 'values' : 'value']: value,
  reactivePath: path,
});

/** In an action, the app replaces this text with the value that the shopper has just chosen. */
export const chosenValue = '[var:system:inputResult]';

/** Sets an entry of the page's state to a value. */
export const setEntry = (targetId: string, path: string, value: unknown) => ({
  targetId,
  path,
  expression: { operation: 'set', value },
});

/**
 * Sets an entry of the page's state and closes the sheet in which the shopper has chosen the value. The app closes the
 * sheet itself. If the backend's response closed it, a late response could close another sheet that the shopper has
 * opened in the meantime.
 */
export const setEntryAndCloseSheet = (targetId: string, path: string, value: unknown) => ({
  reactions: [setEntry(targetId, path, value)],
  logicReactions: [{ targetId, path, operation: 'ne', value: '', whenTrue: { type: 'get', url: 'Galvor:popScreen' } }],
});

/**
 * Returns parameters that make an action report an analytics event after it has succeeded, if the shopper allows that.
 */
export const trackOnSuccess = (name: string, data: Parameters) => ({
  analyticsDataSuccess: JSON.stringify({ name, data }),
});

/** An action that sends a POST request to the backend. */
export const postAction = (url: string, parameters: Readonly<Record<string, string>> = {}) => ({
  type: 'post',
  url,
  parameters,
});

/** A button that runs an action of the app, or sends a request to the backend. */
export const actionButton = (
  words: string,
  url: string,
  parameters: Readonly<Record<string, string>> = {},
  type = 'get',
) => node('button', { text: words, onTap: { type, url, parameters } });
