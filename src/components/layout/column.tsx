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
  mapHeightLimit,
  swapStartAndEnd,
} from './flex';
import css from './layout.module.css';

export const ColumnDefinition = record('ColumnDefinition', {
  ...header,
  /** How the children are distributed from top to bottom, if the column is higher than they are. */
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

export function renderColumn(properties: Resolved<RecordOf<typeof ColumnDefinition>>, self: Self): ReactNode {
  const {
    mainAxisAlignment: mainAlignment,
    crossAxisAlignment: crossAlignment,
    textDirection,
    verticalDirection,
    children,
  } = properties;
  const heightClass = fillsFreeSpace(properties) ? css.tall : css.hugging;
  const widthClass = crossAlignment === 'stretch' ? `${css.wide} ${css.stretch}` : '';
  const hasDefaultAlignment = mainAlignment === 'start' && crossAlignment === 'center' && verticalDirection === 'down';
  const alignmentClass = hasDefaultAlignment
    ? ''
    : cssClass({
        flexDirection: verticalDirection === 'up' ? 'column-reverse' : undefined,
        justifyContent: flexAlignments[mainAlignment],
        alignItems: textDirection
          ? fixedSideAlignments[textDirection === 'rtl' ? swapStartAndEnd(crossAlignment) : crossAlignment]
          : flexAlignments[crossAlignment],
      });
  const columnClass = `${css.column} ${widthClass} ${alignmentClass}`;
  const isList = mainAlignment === 'start' && verticalDirection === 'down' && !children.some(isOrWrapsFlexChild);
  const nodes = <NodeList nodes={children} rowsClass={isList ? columnClass : undefined} />;
  return (
    <div {...self.root} className={`${columnClass} ${heightClass} ${flexVariablesClass(children)}`}>
      {mapHeightLimit({ all: 'shares', shares: 'none', none: 'none' }, nodes)}
    </div>
  );
}

/** The alignments for columns whose own text direction may differ from that of the page. */
const fixedSideAlignments = { ...flexAlignments, start: 'var(--left, flex-start)', end: 'var(--right, flex-end)' };
