import { type ContextType, type ReactNode, use } from 'react';
import { look } from '../../design/look';
import { component, type Self } from '../../engine/nodes/component';
import { NodeList, NodeView } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import type { Settled } from '../../engine/nodes/settle';
import { isMap } from '../../records/kinds';
import type { Of } from '../../records/record';
import { HeightLimit } from '../text/heightLimit';
import {
  ColumnDefinition,
  ExpandedDefinition,
  FlexibleDefinition,
  RowDefinition,
  SpacerDefinition,
} from './definitions';
import css from './layout.module.css';

export const row = component(RowDefinition, (properties, self) => {
  const { mainAxisAlignment: main, crossAxisAlignment: cross, textDirection, verticalDirection, children } = properties;
  const size = fillsRoom(properties) ? css.wide : css.hugging;
  const direction = textDirection === 'rtl' ? css.fromRight : '';
  const height = cross === 'stretch' ? css.tall : '';
  const isPlain = main === 'start' && cross === 'center';
  const placing = isPlain
    ? ''
    : look({
        justifyContent: places[main],
        alignItems: places[verticalDirection === 'up' ? opposite(cross) : cross],
      });
  return (
    <div {...self.root} className={`${css.row} ${size} ${height} ${direction} ${placing} ${parts(children)}`}>
      {offering({ all: 'all', shares: 'none', none: 'none' }, <NodeList nodes={children} />)}
    </div>
  );
});

export const column = component(ColumnDefinition, drawColumn);

export function drawColumn(properties: Settled<Of<typeof ColumnDefinition>>, self: Self): ReactNode {
  const { mainAxisAlignment: main, crossAxisAlignment: cross, textDirection, verticalDirection, children } = properties;
  const size = fillsRoom(properties) ? css.tall : css.hugging;
  const width = cross === 'stretch' ? `${css.wide} ${css.stretch}` : '';
  const isPlain = main === 'start' && cross === 'center' && verticalDirection === 'down';
  const placing = isPlain
    ? ''
    : look({
        flexDirection: verticalDirection === 'up' ? 'column-reverse' : undefined,
        justifyContent: places[main],
        alignItems: textDirection ? sides[textDirection === 'rtl' ? opposite(cross) : cross] : places[cross],
      });
  const looks = `${css.column} ${width} ${placing}`;
  const isList = main === 'start' && verticalDirection === 'down' && !children.some(({ type }) => shares.has(type));
  const nodes = <NodeList nodes={children} rowsClass={isList ? looks : undefined} />;
  return (
    <div {...self.root} className={`${looks} ${size} ${parts(children)}`}>
      {offering({ all: 'shares', shares: 'none', none: 'none' }, nodes)}
    </div>
  );
}

export const expanded = component(ExpandedDefinition, ({ flex, child }, self) => (
  <div {...self.root} className={`${css.share} ${growth(flex)}`}>
    {offering({ all: 'all', shares: 'all', none: 'none' }, <NodeView node={child} />)}
  </div>
));

export const flexible = component(FlexibleDefinition, ({ flex, fit, child }, self) => (
  <div {...self.root} className={`${css.share} ${fit === 'loose' ? css.loose : ''} ${growth(flex)}`}>
    {offering({ all: 'all', shares: 'all', none: 'none' }, <NodeView node={child} />)}
  </div>
));

export const spacer = component(
  SpacerDefinition,
  ({ flex }, self) => <div {...self.root} className={`${css.share} ${growth(flex)}`} />,
  { padding: 'no' },
);

/** What a limited height around means for those inside: a column offers its own only to those that share it. */
function offering(limits: Readonly<Record<Limit, Limit>>, content: ReactNode): ReactNode {
  return <HeightLimit value={limits[use(HeightLimit)]}>{content}</HeightLimit>;
}

type Limit = ContextType<typeof HeightLimit>;

/** Whoever has to fill its share also fills up a row or column that would be as small as it can. */
function fillsRoom({ mainAxisSize, children }: Pick<Settled<Of<typeof RowDefinition>>, 'mainAxisSize' | 'children'>) {
  return (
    mainAxisSize === 'max' ||
    children.some(({ type, parameters: { fit } }) => shares.has(type) && (type !== 'flexible' || fit === 'tight'))
  );
}

function growth(flex: number): string {
  // No share at all: what the child needs.
  if (flex <= 0) return look({ flex: '0 1 auto' });
  return flex === 1 ? '' : look({ flexGrow: `calc(${flex} * var(--part))` });
}

/** Only a "flexible" child may leave a part of its share, so only then all must know what one part is. */
function parts(children: readonly NodeDefinition[]): string {
  if (!children.some(({ type }) => type === 'flexible')) return '';
  const all = children.reduce((sum, child) => sum + flexOf(child), 0);
  return look({ '--part': String(1 / (all || 1)) });
}

const shares = new Set<unknown>(['expanded', 'flexible', 'spacer']);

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

/** For a column that has its own direction, whatever the page's is. */
const sides = { ...places, start: 'var(--left, flex-start)', end: 'var(--right, flex-end)' };

function opposite<P extends string>(place: P): P | 'start' | 'end' {
  if (place === 'start') return 'end';
  return place === 'end' ? 'start' : place;
}
