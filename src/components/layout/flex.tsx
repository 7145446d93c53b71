import { type ContextType, type ReactNode, use } from 'react';
import { cssClass } from '../../design/cssClass';
import { isNode, type NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';
import { HeightLimit } from '../text/heightLimit';
import css from './layout.module.css';

/**
 * Sets the `HeightLimit` for the content of a row, of a column, or of a child that gets a share of its parent's free
 * space.
 */
export function withHeightLimitContext(parent: keyof typeof limitsInside, content: ReactNode): ReactNode {
  return <HeightLimit value={limitsInside[parent][use(HeightLimit)]}>{content}</HeightLimit>;
}

type Limit = ContextType<typeof HeightLimit>;

/**
 * `limitsInside[kind][limit]` is the `HeightLimit` for the children of a component. `kind` is "row", "column" or
 * "share" (a component that gets a share of the free space of a row or column). `limit` is the component's own
 * `HeightLimit`.
 */
const limitsInside = {
  row: { all: 'all', shares: 'none', none: 'none' },
  // If the height of a column is limited ("all"), only the children that share its free space are limited ("shares").
  // The other children can be as high as their content.
  column: { all: 'shares', shares: 'none', none: 'none' },
  share: { all: 'all', shares: 'all', none: 'none' },
} satisfies Record<string, Record<Limit, Limit>>;

/**
 * Whether a row or column fills the available space. This is the case if `mainAxisSize` is "max", or if a child must
 * expand into the free space.
 */
export function rowOrColumnFillsFreeSpace({
  mainAxisSize,
  children,
}: {
  mainAxisSize: string;
  children: readonly NodeDefinition[];
}) {
  if (mainAxisSize === 'max') return true;
  return children.some((child) => isOrWrapsFlexChild(child) && !isLooseFlexible(skipWrappers(child)));
}

export function freeSpaceShareClass(flex: number): string {
  // A child with a `flex` of 0 doesn't share the free space: it takes the space that its content needs.
  if (flex <= 0) return cssClass({ flex: '0 1 max-content' });
  return flex === 1 ? '' : cssClass({ flexGrow: `calc(${flex} * var(--flex-unit))` });
}

/** Returns a class with the CSS variables for the children that share the free space of a row or column. */
export function flexVariablesClass(children: readonly NodeDefinition[]): string {
  const flexChildren = children.filter(isOrWrapsFlexChild).map(skipWrappers);
  if (flexChildren.length === 0) return '';
  const otherChildren = children.filter((child) => !isOrWrapsFlexChild(child));
  return cssClass({ '--least': minShareWidth(flexChildren, otherChildren), '--flex-unit': flexUnit(flexChildren) });
}

/**
 * Returns the minimum width of each child that shares the free space of a row. In a narrow row, the child keeps enough
 * space for a word, as far as the other children allow it.
 */
function minShareWidth(flexChildren: readonly Child[], otherChildren: readonly Child[]): string | undefined {
  if (!flexChildren.some(hasContent)) return undefined;
  const remainingWidth = ['100%', ...otherChildren.map(estimateMinWidth)].join(' - ');
  return `clamp(1rem, (${remainingWidth}) / ${flexChildren.length}, 5rem)`;
}

/**
 * Returns the factor by which the flex values of the children are multiplied. A "flexible" child can take less space
 * than its share. The values then have to add up to 1, so that the browser leaves the unused space empty instead of
 * giving it to the other children.
 */
function flexUnit(flexChildren: readonly Child[]): string | undefined {
  if (!flexChildren.some(({ type }) => type === 'flexible')) return undefined;
  const totalFlex = flexChildren.reduce((sum, child) => sum + readFlex(child), 0);
  return String(1 / (totalFlex || 1));
}

/**
 * The minimum width of a child that doesn't grow into the free space. If the document sets no width, this is an
 * estimate: enough for a short word and the space around it.
 */
function estimateMinWidth({ parameters: { width } }: Child): string {
  return typeof width === 'number' ? `${width}px` : '(2rem + 32px)';
}

function hasContent(node: unknown): boolean {
  if (!isMap(node)) return false;
  const { child, children } = isMap(node.parameters) ? node.parameters : {};
  const content = [child ?? children ?? []].flat();
  return content.length > 0 ? content.some(hasContent) : !emptyTypes.has(node.type);
}

const emptyTypes = new Set<unknown>(['container', 'sizedBox', 'spacer']);

type Child = Pick<NodeDefinition, 'type' | 'parameters'>;

/**
 * Whether a child of a row or column shares the free space. This is also true for a wrapper around such a child, such
 * as a tap area.
 */
export function isOrWrapsFlexChild(child: Child): boolean {
  return flexTypes.has(skipWrappers(child).type);
}

const flexTypes = new Set<unknown>(['expanded', 'flexible', 'spacer']);

/**
 * Returns the CSS classes of a component that only wraps a child, as a tap area does. If the child takes up a part of
 * the free space in a row or column, the wrapper takes up that part instead.
 */
export function flexShareOrBoxClass(wrappedChild: NodeDefinition | undefined): string | undefined {
  if (!wrappedChild || !isOrWrapsFlexChild(wrappedChild)) return css.box;
  const flexChild = skipWrappers(wrappedChild);
  return `${css.share} ${isLooseFlexible(flexChild) ? css.loose : ''} ${freeSpaceShareClass(readFlex(flexChild))}`;
}

/**
 * Returns the first node that is more than a wrapper (such as a tap area): the given node or one of its descendants.
 */
function skipWrappers(node: Child): Child {
  const { child } = node.parameters;
  if (!wrapperTypes.has(node.type) || !isNode(child)) return node;
  return skipWrappers({ type: child.type, parameters: isMap(child.parameters) ? child.parameters : {} });
}

/**
 * Components that only wrap a child and take no space themselves. If they draw an element, they must give it the class
 * from `flexShareOrBoxClass`.
 */
const wrapperTypes = new Set<unknown>([
  'gestureDetector',
  'ignorePointer',
  'inkWell',
  'mediaQuery',
  'opacity',
  'overlayStyle',
  'productProvider',
  'productsProvider',
  'theme',
  'visibilityChanged',
]);

function isLooseFlexible({ type, parameters: { fit } }: Child): boolean {
  return type === 'flexible' && fit !== 'tight';
}

function readFlex({ parameters: { flex } }: Child): number {
  return Number((isMap(flex) ? flex.value : flex) ?? 1);
}

export const flexAlignments = {
  start: 'flex-start',
  end: 'flex-end',
  center: 'center',
  stretch: 'stretch',
  baseline: 'baseline',
  spaceBetween: 'space-between',
  spaceAround: 'space-around',
  spaceEvenly: 'space-evenly',
} as const;

/** Swaps "start" and "end". */
export function mirrorAlignment<P extends string>(alignment: P): P | 'start' | 'end' {
  if (alignment === 'start') return 'end';
  return alignment === 'end' ? 'start' : alignment;
}
