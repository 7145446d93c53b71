import { type ContextType, type ReactNode, use } from 'react';
import { look } from '../../design/look';
import type { NodeDefinition } from '../../engine/nodes/node';
import { isMap } from '../../records/kinds';
import { HeightLimit } from '../text/heightLimit';

/** What a limited height around means for those inside: a column offers its own only to those that share it. */
export function offering(limits: Readonly<Record<Limit, Limit>>, content: ReactNode): ReactNode {
  return <HeightLimit value={limits[use(HeightLimit)]}>{content}</HeightLimit>;
}

type Limit = ContextType<typeof HeightLimit>;

/** Whoever has to fill its share also fills up a row or column that would be as small as it can. */
export function fillsRoom({ mainAxisSize, children }: { mainAxisSize: string; children: readonly NodeDefinition[] }) {
  return (
    mainAxisSize === 'max' ||
    children.some(({ type, parameters: { fit } }) => shares.has(type) && (type !== 'flexible' || fit === 'tight'))
  );
}

export function growth(flex: number): string {
  // No share at all: what the child needs.
  if (flex <= 0) return look({ flex: '0 1 auto' });
  return flex === 1 ? '' : look({ flexGrow: `calc(${flex} * var(--part))` });
}

/** Only a "flexible" child may leave a part of its share, so only then all must know what one part is. */
export function parts(children: readonly NodeDefinition[]): string {
  if (!children.some(({ type }) => type === 'flexible')) return '';
  const all = children.reduce((sum, child) => sum + flexOf(child), 0);
  return look({ '--part': String(1 / (all || 1)) });
}

export const shares = new Set<unknown>(['expanded', 'flexible', 'spacer']);

function flexOf({ type, parameters }: NodeDefinition): number {
  if (!shares.has(type)) return 0;
  const { flex } = parameters;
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
