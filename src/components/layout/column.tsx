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
  flexAlignments,
  flexVariablesClass,
  isOrWrapsFlexChild,
  rowOrColumnFillsFreeSpace,
  withHeightLimitContext,
} from './flex';
import css from './layout.module.css';

export const ColumnDefinition = record('ColumnDefinition', {
  ...header,
  /** How the children are distributed vertically, if the column is taller than all of them together. */
  mainAxisAlignment: bound.oneOf(mainAxisAlignment)('start'),
  /**
   * "max" takes all the available height, "min" only what the children need. On a page that scrolls, both values do the
   * same, because the height isn't limited.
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
  const { children } = properties;
  const columnClass = `${css.column} ${columnAlignmentClass(properties)}`;
  const heightClass = rowOrColumnFillsFreeSpace(properties) ? css.tall : css.hugging;
  // A long column is split into groups. Each group needs the styles of the column.
  const groupClass = canBeGrouped(properties) ? columnClass : undefined;
  return (
    <div {...self.root} className={`${columnClass} ${heightClass} ${flexVariablesClass(children)}`}>
      {withHeightLimitContext('column', <NodeList nodes={children} rowsClass={groupClass} />)}
    </div>
  );
}

/** Whether the children can be wrapped in groups without a visible change: they must be stacked from the top. */
function canBeGrouped({ mainAxisAlignment, verticalDirection, children }: ColumnProperties): boolean {
  return mainAxisAlignment === 'start' && verticalDirection === 'down' && !children.some(isOrWrapsFlexChild);
}

function columnAlignmentClass(properties: ColumnProperties): string {
  const { mainAxisAlignment, crossAxisAlignment, textDirection, verticalDirection } = properties;
  const isDefault = mainAxisAlignment === 'start' && crossAxisAlignment === 'center' && verticalDirection === 'down';
  if (isDefault) return '';
  const widthClass = crossAxisAlignment === 'stretch' ? `${css.wide} ${css.stretch}` : '';
  // If `textDirection` is set, "start" and "end" are fixed sides, whatever the language of the page.
  const alignments = { ...flexAlignments, ...(textDirection && fixedSides[textDirection]) };
  return `${widthClass} ${cssClass({
    flexDirection: verticalDirection === 'up' ? 'column-reverse' : undefined,
    justifyContent: flexAlignments[mainAxisAlignment],
    alignItems: alignments[crossAxisAlignment],
  })}`;
}

/**
 * `align-items` has no values "left" and "right", so these two CSS variables stand for them. In right-to-left
 * languages, the page swaps the variables.
 */
const [left, right] = ['var(--left, flex-start)', 'var(--right, flex-end)'];
const fixedSides = { ltr: { start: left, end: right }, rtl: { start: right, end: left } };
