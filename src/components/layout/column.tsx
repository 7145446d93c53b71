import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import {
  crossAxisAlignment,
  mainAxisAlignment,
  mainAxisSize,
  textBaseline,
  textDirection,
  verticalDirection,
} from '../../design/enumerations';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeList } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { required } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import {
  fillsFreeSpace,
  flexAlignments,
  flexVariablesClass,
  isOrWrapsFlexChild,
  renderWithMappedHeightLimit,
  swapStartAndEnd,
} from './flex';
import css from './layout.module.css';

export const ColumnDefinition = record('ColumnDefinition', {
  ...header,
  /** How the children are distributed from top to bottom, if the column is higher than all its children together. */
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  /**
   * "max" takes all the available height, "min" only what the children need. On a page that scrolls, both do the same,
   * because the height isn't limited.
   */
  mainAxisSize: bound.oneOf(mainAxisSize)('max'),
  /** How the children are aligned horizontally. "stretch" makes them as wide as the column. */
  crossAxisAlignment: bound.oneOf(crossAxisAlignment)('center'),
  /** Whether "start" is on the left ("ltr") or on the right ("rtl"). Default: the direction of the language. */
  textDirection: bound.oneOf(textDirection)(),
  /** "up" begins with the first child at the bottom. */
  verticalDirection: bound.oneOf(verticalDirection)('down'),
  /** Has no effect. */
  textBaseline: bound.oneOf(textBaseline)('alphabetic'),
  children: required(bound.nodes()),
});

export const column = component(ColumnDefinition, renderColumn);

type ColumnProperties = Resolved<RecordOf<typeof ColumnDefinition>>;

export function renderColumn(properties: ColumnProperties, self: Self): ReactNode {
  const { mainAxisAlignment, crossAxisAlignment, verticalDirection, children } = properties;
  const widthClass = crossAxisAlignment === 'stretch' ? `${css.wide} ${css.stretch}` : '';
  const heightClass = fillsFreeSpace(properties) ? css.tall : css.hugging;
  const columnClass = `${css.column} ${widthClass} ${columnAlignmentClass(properties)}`;
  // Long columns are split into groups, and each group has the styles of a column. This only works if the children are
  // simply stacked from the top.
  const canBeGrouped =
    mainAxisAlignment === 'start' && verticalDirection === 'down' && !children.some(isOrWrapsFlexChild);
  const nodes = <NodeList nodes={children} rowsClass={canBeGrouped ? columnClass : undefined} />;
  // In a column with a limited height, only the children that share the free space have a limited height themselves.
  const childrenWithHeightLimit = renderWithMappedHeightLimit({ all: 'shares', shares: 'none', none: 'none' }, nodes);
  return (
    <div {...self.root} className={`${columnClass} ${heightClass} ${flexVariablesClass(children)}`}>
      {childrenWithHeightLimit}
    </div>
  );
}

function columnAlignmentClass(properties: ColumnProperties): string {
  const { mainAxisAlignment, crossAxisAlignment, textDirection, verticalDirection } = properties;
  const isDefault = mainAxisAlignment === 'start' && crossAxisAlignment === 'center' && verticalDirection === 'down';
  if (isDefault) return '';
  const alignments = textDirection ? fixedSideAlignments : flexAlignments;
  return cssClass({
    flexDirection: verticalDirection === 'up' ? 'column-reverse' : undefined,
    justifyContent: flexAlignments[mainAxisAlignment],
    alignItems: alignments[textDirection === 'rtl' ? swapStartAndEnd(crossAxisAlignment) : crossAxisAlignment],
  });
}

/** The alignments for columns whose own text direction may differ from that of the page. */
const fixedSideAlignments = { ...flexAlignments, start: 'var(--left, flex-start)', end: 'var(--right, flex-end)' };
