/** Short ways to write the nodes of page documents. */
export interface PageNode {
  readonly type: string;
  readonly key?: string;
  readonly scrollKey?: string;
  readonly parameters?: Readonly<Record<string, unknown>>;
}

/** A whole screen: what stays above and below, and what scrolls between. */
export interface PageDocument {
  readonly type: 'page';
  readonly body: readonly PageNode[];
  readonly [key: string]: unknown;
}

/**
 * What the gallery shows of a component type or an action. Under each caption stands a node, several nodes one below the
 * other, or a whole page for what belongs to one: bars, heads that collapse, what opens over the page.
 */
export type Examples = Readonly<Record<string, PageNode | readonly PageNode[] | PageDocument>>;

/** Those of actions, by their names. */
export type ActionExamples = Readonly<Record<string, Examples>>;

type Parameters = Readonly<Record<string, unknown>>;

export function node(type: string, parameters: Parameters = {}, key?: string): PageNode {
  return { type, ...(key ? { key } : {}), parameters };
}

/** One below the other, each as wide as the column. */
export const column = (children: readonly PageNode[], parameters: Parameters = {}) =>
  node('column', { crossAxisAlignment: 'stretch', mainAxisSize: 'min', ...parameters, children });

export const row = (children: readonly PageNode[], parameters: Parameters = {}) =>
  node('row', { ...parameters, children });

/** Side by side, in as many runs as it takes. */
export const wrap = (children: readonly PageNode[], parameters: Parameters = {}) =>
  node('wrap', { spacing: 8, runSpacing: 8, crossAxisAlignment: 'center', ...parameters, children });

export const expanded = (child: PageNode) => node('expanded', { child });

/** Free space between the nodes of a column. */
export const verticalSpace = (height: number) => node('sizedBox', { width: 0, height });

/** Free space between the nodes of a row. */
export const horizontalSpace = (width: number) => node('sizedBox', { width, height: 0 });

/** Puts the same thing between all nodes: `between(gap(12), cards)`. */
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

/** A few words on a grey ground. */
export const chip = (words: string, parameters: Parameters = {}) =>
  node('container', {
    padding: '12,6,12,6',
    decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
    child: text(words),
    ...parameters,
  });

/** A title and a note on a ground of their own. */
export const panel = (title: string, words: string) =>
  node('container', {
    padding: '16',
    decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
    child: node('column', {
      crossAxisAlignment: 'start',
      children: [text(title, { fontWeight: 'qx-font-weight-semibold' }), note(words)],
    }),
  });

/** A picture of the sample shop, by its name. */
export const smallPicture = (name: string) =>
  node('sizedBox', { width: 64, height: 64, child: node('image', { path: `/api/pictures/${name}.svg` }) });

/** A line around a node shows how far it reaches. */
export const frame = (child: PageNode, parameters: Parameters = {}) =>
  node('container', {
    padding: '8',
    decoration: { border: 'qx-color-neutral-30', borderRadius: 8 },
    ...parameters,
    child,
  });

/** A tap that opens a page of the app. */
export const open = (url: string) => ({ type: 'navigation', url });

/** Takes its own place on the page that is there. */
export const replaceSameNode = (widget: PageNode) => ({ targetNodeId: widget.parameters?.nodeId, widget });

/** Gives an entry of the page's state another value. */
export const set = (targetId: string, path: string, value: unknown) => ({
  targetId,
  path,
  expression: { operation: 'set', value },
});

/**
 * For a tap that gives an entry of the page's state another value: closes the sheet that it was made in. An answer would
 * close it later, and by then the shopper may have opened the next one.
 */
export const setEntryAndCloseSheet = (targetId: string, path: string, value: unknown) => ({
  reactions: [set(targetId, path, value)],
  logicReactions: [{ targetId, path, operation: 'ne', value: '', whenTrue: { type: 'get', url: 'Galvor:popScreen' } }],
});

/** What the app tells other services when an action has gone well, as far as the shopper lets them know. */
export const trackOnSuccess = (name: string, data: Parameters) => ({
  analyticsDataSuccess: JSON.stringify({ name, data }),
});

/** A tap that asks the backend for something. */
export const postAction = (url: string, parameters: Readonly<Record<string, string>> = {}) => ({
  type: 'post',
  url,
  parameters,
});

/** A button that asks the app, or the backend, for something. */
export const actionButton = (
  words: string,
  url: string,
  parameters: Readonly<Record<string, string>> = {},
  type = 'get',
) => node('button', { text: words, onTap: { type, url, parameters } });
