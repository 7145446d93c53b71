import {
  crossAxisAlignment,
  mainAxisAlignment,
  mainAxisSize,
  textBaseline,
  textDirection,
  verticalDirection,
} from '../../design/enumerations';
import { look } from '../../design/look';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { fillsRoom, offering, opposite, parts, places } from './flex';
import css from './layout.module.css';

const RowDefinition = record('RowDefinition', {
  ...header,
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  textDirection: bound.oneOf(textDirection)('ltr'),
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Without effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: bound.nodes([]),
});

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
