import { between, column, expanded, gap, node, type PageNode, row, space } from './nodes';
import { bottomBar, list, topBar } from './parts';

/** What stands for a page while it is on its way: its parts, without what is in them. */
export const skeletons = [
  {
    name: 'product',
    render: [
      page(
        [
          node('card', { bottomPadding: 0, child: node('center', { child: block(160, 220) }) }),
          space(28),
          lines([block(180, 32), block(90, 14), block(320, 16), block(240, 16)], 12),
        ],
        { bottomBar: bottomBar(row([expanded(lines([block(90, 28)])), block(160, 48)])) },
      ),
    ],
  },
  {
    name: 'search',
    render: [
      page([block(600, 46), space(20), lines([block(90, 12)]), space(12), list(Array.from({ length: 6 }, productRow))]),
    ],
  },
];

/** Which of them a route has. All others have a spinner. */
export const skeletonOf: Readonly<Record<string, string>> = { '/product': 'product', '/search': 'search' };

function page(parts: readonly PageNode[], more: object = {}) {
  return { type: 'page', appBar: topBar('', []), body: [column(parts, { padding: 'qx-space-4' })], ...more };
}

function productRow(): PageNode {
  const about = lines([block(120, 16), block(80, 12), block(56, 16)], 8);
  return row([block(48, 48), gap(8), expanded(about), gap(8), block(104, 32)], { padding: 'qx-space-4' });
}

function lines(blocks: readonly PageNode[], apart = 0): PageNode {
  return column(between(space(apart), blocks), { crossAxisAlignment: 'start' });
}

function block(width: number, height: number): PageNode {
  return node('skeleton', { styleOverrides: { width, height, colorEffect: 'qx-color-neutral-30' } });
}
