import { cssClass } from '../../design/cssClass';
import {
  crossAxisAlignment,
  mainAxisAlignment,
  mainAxisSize,
  textBaseline,
  textDirection,
  verticalDirection,
} from '../../design/enumerations';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { record } from '../../records/record';
import { fillsFreeSpace, flexAlignments, flexVariablesClass, mapHeightLimit, swapStartAndEnd } from './flex';
import css from './layout.module.css';

const RowDefinition = record('RowDefinition', {
  ...header,
  /** How the children are distributed from left to right, if the row is wider than they are. */
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  /** "max" takes all the available width, "min" only what the children need. */
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  /** How the children are aligned vertically. "stretch" makes them all equally high. */
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  /** "rtl" begins with the first child on the right. A row doesn't change with the language by itself. */
  textDirection: bound.oneOf(textDirection)('ltr'),
  /** "up" swaps "start" and "end" in `crossAxisAlignment`. */
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Has no effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: bound.nodes([]),
});

export const row = component(RowDefinition, (properties, self) => {
  const {
    mainAxisAlignment: mainAlignment,
    crossAxisAlignment: crossAlignment,
    textDirection,
    verticalDirection,
    children,
  } = properties;
  const widthClass = fillsFreeSpace(properties) ? css.wide : css.hugging;
  const directionClass = textDirection === 'rtl' ? css.fromRight : '';
  const heightClass = crossAlignment === 'stretch' ? css.tall : '';
  const hasDefaultAlignment = mainAlignment === 'start' && crossAlignment === 'center';
  const alignmentClass = hasDefaultAlignment
    ? ''
    : cssClass({
        justifyContent: flexAlignments[mainAlignment],
        alignItems: flexAlignments[verticalDirection === 'up' ? swapStartAndEnd(crossAlignment) : crossAlignment],
      });
  return (
    <div
      {...self.root}
      className={`${css.row} ${widthClass} ${heightClass} ${directionClass} ${alignmentClass} ${flexVariablesClass(children)}`}
    >
      {mapHeightLimit({ all: 'all', shares: 'none', none: 'none' }, <NodeList nodes={children} />)}
    </div>
  );
});
