import { type ContextType, type ReactNode, use } from 'react';
import { look } from '../../design/look';
import { isNode, type NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/codecs';
import { HeightLimit } from '../text/heightLimit';
import css from './layout.module.css';

/** What a limited height around means for those inside: a column offers its own only to those that share it. */
export function offering(limits: Readonly<Record<Limit, Limit>>, content: ReactNode): ReactNode {
  return <HeightLimit value={limits[use(HeightLimit)]}>{content}</HeightLimit>;
}

type Limit = ContextType<typeof HeightLimit>;

/** Whoever has to fill its share also fills up a row or column that would be as small as it can. */
export function fillsRoom({ mainAxisSize, children }: { mainAxisSize: string; children: readonly NodeDefinition[] }) {
  return mainAxisSize === 'max' || children.some((child) => isShare(child) && !isLoose(innermost(child)));
}

export function growth(flex: number): string {
  // No share at all: what the child needs.
  if (flex <= 0) return look({ flex: '0 1 max-content' });
  return flex === 1 ? '' : look({ flexGrow: `calc(${flex} * var(--part))` });
}

/** What the shares of a row or column must know of one another. */
export function parts(children: readonly NodeDefinition[]): string {
  const sharing = children.filter(isShare).map(innermost);
  if (sharing.length === 0) return '';
  const all = sharing.reduce((sum, child) => sum + flexOf(child), 0);
  const others = children.filter((child) => !isShare(child));
  const left = ['100%', ...others.map(leastOf)].join(' - ');
  return look({
    // In a narrow row each has room for a word, as far as the others leave it.
    '--least': sharing.some(isFilled) ? `clamp(1rem, (${left}) / ${sharing.length}, 5rem)` : undefined,
    // Only a "flexible" child may leave a part of its share, so only then all must know what one part is.
    '--part': sharing.some(({ type }) => type === 'flexible') ? String(1 / (all || 1)) : undefined,
  });
}

/** Where it doesn't say more, as much as a short word and the space around it need. */
function leastOf({ parameters: { width } }: Child): string {
  return typeof width === 'number' ? `${width}px` : '(2rem + 32px)';
}

function isFilled(node: unknown): boolean {
  if (!isMap(node)) return false;
  const { child, children } = isMap(node.parameters) ? node.parameters : {};
  const inside = [child ?? children ?? []].flat();
  return inside.length > 0 ? inside.some(isFilled) : !empty.has(node.type);
}

const empty = new Set<unknown>(['container', 'sizedBox', 'spacer']);

type Child = Pick<NodeDefinition, 'type' | 'parameters'>;

export function isShare(child: Child): boolean {
  return shares.has(innermost(child).type);
}

const shares = new Set<unknown>(['expanded', 'flexible', 'spacer']);

/** The look of what only stands around a child: in a row or column, what is around a share has that share. */
export function around(child: NodeDefinition | undefined): string | undefined {
  if (!child || !isShare(child)) return css.box;
  const share = innermost(child);
  return `${css.share} ${isLoose(share) ? css.loose : ''} ${growth(flexOf(share))}`;
}

/** Without those around it that take no room themselves */
function innermost(node: Child): Child {
  const { child } = node.parameters;
  if (!wrappers.has(node.type) || !isNode(child)) return node;
  return innermost({ type: child.type, parameters: isMap(child.parameters) ? child.parameters : {} });
}

/** Their elements, if they have any, look as `around` says. */
const wrappers = new Set<unknown>([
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

function isLoose({ type, parameters: { fit } }: Child): boolean {
  return type === 'flexible' && fit !== 'tight';
}

function flexOf({ parameters: { flex } }: Child): number {
  return Number((isMap(flex) ? flex.value : flex) ?? 1);
}

export const places = {
  start: 'flex-start',
  end: 'flex-end',
  center: 'center',
  stretch: 'stretch',
  baseline: 'baseline',
  spaceBetween: 'space-between',
  spaceAround: 'space-around',
  spaceEvenly: 'space-evenly',
} as const;

export function opposite<P extends string>(place: P): P | 'start' | 'end' {
  if (place === 'start') return 'end';
  return place === 'end' ? 'start' : place;
}
