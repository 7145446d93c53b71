import {
  column,
  type Examples,
  node,
  type PageDocument,
  type PageNode,
  row,
  text,
  wrap,
} from '../sample-backend/nodes';

/**
 * Typical layouts in shops. Each function receives the examples of one family of components, such as all buttons, and
 * returns them in its layout.
 */
const typicalLayouts: Readonly<Record<string, (examples: readonly PageNode[]) => readonly PageNode[]>> = {
  'In narrow tiles': (examples) => [wrap(examples.map((child) => tile({ width: 160, child })))],
  'Drawn at half their size': (examples) => [
    wrap(examples.map((child) => tile({ width: 160, child: node('fittedBox', { child: page(child) }) }))),
  ],
  'In a row of a given height': (examples) => examples.map((child) => tile({ height: 96, child: beside(child) })),
  'In a card beside a text': (examples) => examples.map((child) => beside(node('card', { child }))),
  'With pictures in the place of texts': (examples) => examples.map((child) => tile({ child: withPictures(child) })),
  'In a tray': (examples) => [
    node('tray', { openOnLoad: true, trayType: 'pulldown', child: text('Open'), content: column(examples) }),
  ],
  'From right to left': (examples) => examples,
  'In letters twice as large': (examples) => examples,
};

/** Changes to the document's root element, for layouts that need another text direction or font size. */
export const rootElementChanges: Readonly<Record<string, (root: HTMLElement) => void>> = {
  'From right to left': (root) => Object.assign(root, { lang: 'ar', dir: 'rtl' }),
  'In letters twice as large': (root) => root.style.setProperty('font-size', '200%'),
};

/**
 * Creates one page for each typical layout, such as narrow tiles or a tray. Each page shows all examples in `files`,
 * except those that are whole pages.
 */
export function createPageForEachLayout(files: readonly Examples[]): Readonly<Record<string, PageDocument>> {
  const examples = files
    .flatMap((file) => Object.values(file))
    .flatMap((example) => ('body' in example ? [] : example));
  if (examples.length === 0) return {};
  return Object.fromEntries(
    Object.entries(typicalLayouts).map(([caption, layOut]) => [
      caption,
      { type: 'page', body: [node('padding', { padding: 'qx-space-4', child: column(layOut(examples)) })] },
    ]),
  );
}

const tile = (parameters: object) =>
  node('container', { decoration: { border: 'qx-color-neutral-40' }, ...parameters });
const page = (child: PageNode) => node('sizedBox', { width: 320, height: 240, child });
const beside = (child: PageNode) => row([child, text('Next')]);
const picture = node('image', { path: '/api/pictures/cola.svg' });

/** Replaces all texts within an example by pictures. */
function withPictures<V>(value: V): V {
  const replace = (_: string, inner: unknown) =>
    typeof inner === 'object' && inner && 'type' in inner && inner.type === 'text' ? picture : inner;
  return JSON.parse(JSON.stringify(value, replace));
}
