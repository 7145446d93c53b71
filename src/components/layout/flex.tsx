import { type ContextType, type ReactNode, use } from 'react';
import { cssClass } from '../../design/cssClass';
import { isNode, type NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';
import { HeightLimit } from '../text/heightLimit';
import css from './layout.module.css';

/** What a limited height around means for those inside: a column offers its own only to those that share it. */
export function mapHeightLimit(limits: Readonly<Record<Limit, Limit>>, content: ReactNode): ReactNode {
  return <HeightLimit value={limits[use(HeightLimit)]}>{content}</HeightLimit>;
}

type Limit = ContextType<typeof HeightLimit>;

/** Whoever has to fill its share also fills up a row or column that would be as small as it can. */
export function fillsFreeSpace({
  mainAxisSize,
  children,
}: {
  mainAxisSize: string;
  children: readonly NodeDefinition[];
}) {
  return (
    mainAxisSize === 'max' || children.some((child) => isOrWrapsFlexChild(child) && !isLooseFlexible(unwrap(child)))
  );
}

export function flexGrowClass(flex: number): string {
  // No share at all: what the child needs.
  if (flex <= 0) return cssClass({ flex: '0 1 max-content' });
  return flex === 1 ? '' : cssClass({ flexGrow: `calc(${flex} * var(--part))` });
}

/** What the shares of a row or column must know of one another. */
export function flexVariablesClass(children: readonly NodeDefinition[]): string {
  const sharing = children.filter(isOrWrapsFlexChild).map(unwrap);
  if (sharing.length === 0) return '';
  const all = sharing.reduce((sum, child) => sum + readFlex(child), 0);
  const others = children.filter((child) => !isOrWrapsFlexChild(child));
  const left = ['100%', ...others.map(minWidthOf)].join(' - ');
  return cssClass({
    // In a narrow row each has room for a word, as far as the others leave it.
    '--least': sharing.some(hasContent) ? `clamp(1rem, (${left}) / ${sharing.length}, 5rem)` : undefined,
    // Only a "flexible" child may leave a part of its share, so only then all must know what one part is.
    '--part': sharing.some(({ type }) => type === 'flexible') ? String(1 / (all || 1)) : undefined,
  });
}

/** Where it doesn't say more, as much as a short word and the space around it need. */
function minWidthOf({ parameters: { width } }: Child): string {
  return typeof width === 'number' ? `${width}px` : '(2rem + 32px)';
}

function hasContent(node: unknown): boolean {
  if (!isMap(node)) return false;
  const { child, children } = isMap(node.parameters) ? node.parameters : {};
  const inside = [child ?? children ?? []].flat();
  return inside.length > 0 ? inside.some(hasContent) : !emptyTypes.has(node.type);
}

const emptyTypes = new Set<unknown>(['container', 'sizedBox', 'spacer']);

type Child = Pick<NodeDefinition, 'type' | 'parameters'>;

export function isOrWrapsFlexChild(child: Child): boolean {
  return flexTypes.has(unwrap(child).type);
}

const flexTypes = new Set<unknown>(['expanded', 'flexible', 'spacer']);

/** The look of what only stands around a child: in a row or column, what is around a share has that share. */
export function wrapperClass(child: NodeDefinition | undefined): string | undefined {
  if (!child || !isOrWrapsFlexChild(child)) return css.box;
  const share = unwrap(child);
  return `${css.share} ${isLooseFlexible(share) ? css.loose : ''} ${flexGrowClass(readFlex(share))}`;
}

/** Without those around it that take no room themselves */
function unwrap(node: Child): Child {
  const { child } = node.parameters;
  if (!wrapperTypes.has(node.type) || !isNode(child)) return node;
  return unwrap({ type: child.type, parameters: isMap(child.parameters) ? child.parameters : {} });
}

/** Their elements, if they have any, look as `wrapperClass` says. */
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

export function swapStartAndEnd<P extends string>(alignment: P): P | 'start' | 'end' {
  if (alignment === 'start') return 'end';
  return alignment === 'end' ? 'start' : alignment;
}
