import { between, column, expanded, horizontalSpace, node, type PageNode, row, verticalSpace } from './nodes';
import { bottomBar, listCard, topBar, twoColumnGrid } from './parts';

/**
 * Placeholders that the app shows while a page loads, by the page's route. They have the page's layout, but no content.
 */
const pages: Readonly<Record<string, object>> = {
  '/home': skeletonPage([
    fullWidthBlock(96),
    row(between(horizontalSpace(12), repeatFourTimes(expanded(fullWidthBlock(72))))),
    twoColumnGrid(repeatFourTimes(fullWidthBlock(240))),
  ]),
  '/categories': skeletonPage([twoColumnGrid(repeatFourTimes(fullWidthBlock(224)))]),
  '/orders': skeletonPage(repeatFourTimes(fullWidthBlock(56))),
  '/account': skeletonPage([fullWidthBlock(304), listCard(repeatFourTimes(textLinePlaceholder()))]),
  '/category': innerSkeletonPage([listCard([...repeatFourTimes(productRowPlaceholder()), productRowPlaceholder()])]),
  '/product': innerSkeletonPage(
    [
      node('card', { bottomPadding: 0, child: node('center', { child: greyBlock(160, 220) }) }),
      spacedColumn([greyBlock(180, 32), greyBlock(90, 14), greyBlock(320, 16), greyBlock(240, 16)]),
    ],
    priceBarPlaceholder(),
  ),
  '/search': innerSkeletonPage([
    fullWidthBlock(46),
    listCard([...repeatFourTimes(productRowPlaceholder()), productRowPlaceholder()]),
  ]),
  '/cart': innerSkeletonPage(
    [listCard([productRowPlaceholder(), productRowPlaceholder()]), listCard([textLinePlaceholder()])],
    priceBarPlaceholder(),
  ),
  '/checkout': innerSkeletonPage(
    repeatFourTimes(spacedColumn([greyBlock(120, 14), fullWidthBlock(46)])),
    fullWidthBlock(48),
  ),
  '/thanks': innerSkeletonPage([fullWidthBlock(420), listCard(repeatFourTimes(textLinePlaceholder()))]),
};

/**
 * The name is the route itself, so a result of `findSkeletonName` matches one of these entries.
 */
export const skeletons = Object.entries(pages).map(([name, page]) => ({ name, render: [page] }));

/** Returns null for pages without a placeholder. The app shows a spinner instead. */
export function findSkeletonName(path: string): string | null {
  // Only exact routes match: "/product" is found, "/product/5" is not. `hasOwn` also keeps
  // inherited names such as "toString" from matching.
  return Object.hasOwn(pages, path) ? path : null;
}

/**
 * `more` is spread last, so its fields replace the defaults, such as `appBar` for inner pages.
 */
function skeletonPage(parts: readonly PageNode[], more: object = {}) {
  return {
    type: 'page',
    appBar: node('topNavigation', { title: '', hideLogo: true }),
    body: [column(between(verticalSpace(28), parts), { padding: 'qx-space-4' })],
    ...more,
  };
}

/** The placeholder of a page with a back button. */
function innerSkeletonPage(parts: readonly PageNode[], bar?: PageNode) {
  // Without a bar, the spread adds nothing, so the page has no `bottomBar` field at all.
  return skeletonPage(parts, { appBar: topBar('', []), ...(bar && { bottomBar: bottomBar(bar) }) });
}

function priceBarPlaceholder(): PageNode {
  return row([expanded(spacedColumn([greyBlock(90, 28)])), greyBlock(160, 48)]);
}

function textLinePlaceholder(): PageNode {
  return spacedColumn([greyBlock(200, 20)], { padding: 'qx-space-4' });
}

function productRowPlaceholder(): PageNode {
  const about = spacedColumn([greyBlock(120, 16), greyBlock(80, 12), greyBlock(56, 16)]);
  return row([greyBlock(48, 48), horizontalSpace(8), expanded(about), horizontalSpace(8), greyBlock(104, 32)], {
    padding: 'qx-space-4',
  });
}

/**
 * All four entries are the same object, so a change to one would show in all of them. Lists of
 * five rows append one more.
 */
function repeatFourTimes(part: PageNode): readonly PageNode[] {
  return [part, part, part, part];
}

function spacedColumn(blocks: readonly PageNode[], more: object = {}): PageNode {
  // Blocks keep their own widths and line up at the start, unless `more` overrides the alignment.
  return column(between(verticalSpace(8), blocks), { crossAxisAlignment: 'start', ...more });
}

/** A grey block that fills the available width. */
function fullWidthBlock(height: number): PageNode {
  // 1000 is wider than a phone screen, so the surrounding layout has to limit the block.
  return greyBlock(1000, height);
}

function greyBlock(width: number, height: number): PageNode {
  return node('skeleton', { styleOverrides: { width, height, colorEffect: 'qx-color-neutral-30' } });
}
