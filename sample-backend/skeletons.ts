import { between, column, expanded, gap, node, type PageNode, row, space } from './nodes';
import { bottomBar, grid, list, topBar } from './parts';

/** What stands for a page while it is on its way, by its route: its parts, without what is in them. */
const pages: Readonly<Record<string, object>> = {
  '/home': page([wide(96), row(between(gap(12), four(expanded(wide(72))))), grid(four(wide(240)))]),
  '/categories': page([grid(four(wide(224)))]),
  '/orders': page(four(wide(56))),
  '/account': page([wide(304), list(four(line()))]),
  '/category': innerPage([list([...four(productRow()), productRow()])]),
  '/product': innerPage(
    [
      node('card', { bottomPadding: 0, child: node('center', { child: block(160, 220) }) }),
      lines([block(180, 32), block(90, 14), block(320, 16), block(240, 16)]),
    ],
    priceBar(),
  ),
  '/search': innerPage([wide(46), list([...four(productRow()), productRow()])]),
  '/cart': innerPage([list([productRow(), productRow()]), list([line()])], priceBar()),
  '/checkout': innerPage(four(lines([block(120, 14), wide(46)])), wide(48)),
  '/thanks': innerPage([wide(420), list(four(line()))]),
};

export const skeletons = Object.entries(pages).map(([name, page]) => ({ name, render: [page] }));

/** None for pages that have a spinner. */
export function skeletonOf(path: string): string | null {
  return Object.hasOwn(pages, path) ? path : null;
}

function page(parts: readonly PageNode[], more: object = {}) {
  return {
    type: 'page',
    appBar: node('topNavigation', { title: '', hideLogo: true }),
    body: [column(between(space(28), parts), { padding: 'qx-space-4' })],
    ...more,
  };
}

/** With the way back. */
function innerPage(parts: readonly PageNode[], bar?: PageNode) {
  return page(parts, { appBar: topBar('', []), ...(bar && { bottomBar: bottomBar(bar) }) });
}

function priceBar(): PageNode {
  return row([expanded(lines([block(90, 28)])), block(160, 48)]);
}

function line(): PageNode {
  return lines([block(200, 20)], { padding: 'qx-space-4' });
}

function productRow(): PageNode {
  const about = lines([block(120, 16), block(80, 12), block(56, 16)]);
  return row([block(48, 48), gap(8), expanded(about), gap(8), block(104, 32)], { padding: 'qx-space-4' });
}

function four(part: PageNode): readonly PageNode[] {
  return [part, part, part, part];
}

function lines(blocks: readonly PageNode[], more: object = {}): PageNode {
  return column(between(space(8), blocks), { crossAxisAlignment: 'start', ...more });
}

/** As wide as its place. */
function wide(height: number): PageNode {
  return block(1000, height);
}

function block(width: number, height: number): PageNode {
  return node('skeleton', { styleOverrides: { width, height, colorEffect: 'qx-color-neutral-30' } });
}
