import type { ReactNode } from 'react';
import {
  crossAxisAlignment,
  mainAxisAlignment,
  mainAxisSize,
  textBaseline,
  textDirection,
  verticalDirection,
} from '../../design/enumerations';
import { look } from '../../design/look';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import type { Settled } from '../../engine/nodes/settle';
import { required } from '../../records/kinds';
import { type Of, record } from '../../records/record';
import { fillsRoom, isShare, offering, opposite, parts, places } from './flex';
import css from './layout.module.css';

export const ColumnDefinition = record('ColumnDefinition', {
  ...header,
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  textDirection: bound.oneOf(textDirection)(),
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Without effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: required(bound.nodes()),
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
  const isList = main === 'start' && verticalDirection === 'down' && !children.some(isShare);
  const nodes = <NodeList nodes={children} rowsClass={isList ? looks : undefined} />;
  return (
    <div {...self.root} className={`${looks} ${size} ${parts(children)}`}>
      {offering({ all: 'shares', shares: 'none', none: 'none' }, nodes)}
    </div>
  );
}

/** For a column that has its own direction, whatever the page's is. */
const sides = { ...places, start: 'var(--left, flex-start)', end: 'var(--right, flex-end)' };
