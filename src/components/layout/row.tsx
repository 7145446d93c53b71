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
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { type RecordOf, record } from '../../records/record';
import {
  flexAlignments,
  flexVariablesClass,
  mirrorAlignment,
  rowOrColumnFillsFreeSpace,
  withHeightLimitContext,
} from './flex';
import css from './layout.module.css';

const RowDefinition = record('RowDefinition', {
  ...header,
  /** How the children are distributed horizontally, if the row is wider than all of them together. */
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  /** "max" takes all the available width, "min" only what the children need. */
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  /** How the children are aligned vertically. "stretch" makes them all equally high. */
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  /** "rtl" puts the first child on the right. The direction doesn't depend on the language. */
  textDirection: bound.oneOf(textDirection)('ltr'),
  /** "up" swaps "start" and "end" in `crossAxisAlignment`. */
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Has no effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: bound.nodes([]),
});

export const row = component(RowDefinition, (properties, self) => {
  const { crossAxisAlignment, textDirection, children } = properties;
  const classes = [
    css.row,
    rowOrColumnFillsFreeSpace(properties) ? css.wide : css.hugging,
    crossAxisAlignment === 'stretch' ? css.tall : '',
    textDirection === 'rtl' ? css.fromRight : '',
    rowAlignmentClass(properties),
    flexVariablesClass(children),
  ];
  return (
    <div {...self.root} className={classes.join(' ')}>
      {withHeightLimitContext('row', <NodeList nodes={children} />)}
    </div>
  );
});

function rowAlignmentClass(properties: Resolved<RecordOf<typeof RowDefinition>>): string {
  const { mainAxisAlignment, crossAxisAlignment, verticalDirection } = properties;
  if (mainAxisAlignment === 'start' && crossAxisAlignment === 'center') return '';
  return cssClass({
    justifyContent: flexAlignments[mainAxisAlignment],
    alignItems: flexAlignments[verticalDirection === 'up' ? mirrorAlignment(crossAxisAlignment) : crossAxisAlignment],
  });
}
