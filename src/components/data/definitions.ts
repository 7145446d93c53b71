/*
 * Describes which properties the data components accept, with their types and defaults. Nearly
 * everything is a plain declaration; only the tracker computes something. Its preparation turns
 * the entries of `steps` into complete step nodes with `stepNode`, then derives the labels of a
 * horizontal tracker from these. It works on values that may have any shape, so it checks them
 * itself before using them.
 */
import { axis, leftOrRight, onOff, smallOrLarge } from '../../design/enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { asText, bound } from '../../engine/nodes/fields';
import { header, node, nodes } from '../../engine/nodes/node';
import {
  integer,
  isMap,
  type JsonMap,
  listOf,
  mapOf,
  oneOf,
  present,
  required,
  spelled,
  text,
  truth,
} from '../../records/kinds';
import { nested, prepared, record } from '../../records/record';
import { CounterStyleOverrides } from '../navigation/definitions';
import { IconDefinition } from '../pictures/definitions';

export const SectionEmptyStateStyleOverrides = record('SectionEmptyStateStyleOverrides', {
  imagePath: bound.text(),
  packageName: bound.text(),
});

/**
 * An image can be named here or in the overrides, but a `packageName` only in the overrides.
 */
export const SectionEmptyStateDefinition = record('SectionEmptyStateDefinition', {
  ...header,
  text: bound.text(),
  imagePath: bound.text(),
  styleOverrides: nested(SectionEmptyStateStyleOverrides)(),
});

/**
 * Not exported, so other files get the tracker only together with its preparation.
 */
const TrackerProperties = record('TrackerDefinition', {
  ...header,
  steps: required(nodes()),
  /** Without effect: the labels are made of the steps. */
  horizontalWidget: nodes(),
  size: bound.oneOf(smallOrLarge)('large'),
  orientation: bound.oneOf(axis)('vertical'),
  semanticLabel: bound.text(),
});

/** Documents may write the steps short. The labels of a horizontal tracker are always made from its steps. */
export const TrackerDefinition = prepared(TrackerProperties, (tracker) => {
  // The same defaults as in `TrackerProperties`, needed here because they are copied into every
  // step. Change them in both places, or steps and tracker would disagree. They replace undefined,
  // not null.
  const { steps, orientation = 'vertical', size = 'large' } = tracker;
  // A single entry that isn't a map leaves the whole tracker as it was written, including its
  // `horizontalWidget`. An empty list passes and gives no steps and no labels.
  if (!Array.isArray(steps) || !steps.every(isMap)) return tracker;
  // Numbers start at 1. Three steps get the indexes 1, 2 and 3, and only the third has
  // `isLastStep` set, as 2 + 1 equals the length.
  const nodes = steps.map((step, index) =>
    stepNode(step, { orientation, size, index: index + 1, isLastStep: index + 1 === steps.length }),
  );
  // The orientation may be a map that carries its present value, such as `{ value: 'horizontal'
  // }`. It is unwrapped only for this decision; the steps above receive it as written.
  const horizontal = (isMap(orientation) ? orientation.value : orientation) === 'horizontal';
  // A label is a shallow copy of its step node with another type, so both share one `parameters`
  // object, and a change to it would show in both. A vertical tracker gets an empty list.
  const labels = horizontal ? nodes.map((node) => ({ ...node, type: 'trackerLabel' })) : [];
  // The computed lists come after the spread so that they replace what the document wrote. The
  // tracker passed in isn't modified.
  return { ...tracker, steps: nodes, horizontalWidget: labels };
});

/**
 * `index` and `isLastStep` are declared without `bound`, unlike the fields before them: the
 * tracker fills them with a plain number and a plain truth value.
 */
export const StepDefinition = record('StepDefinition', {
  ...header,
  title: required(bound.text()),
  subtitle: required(bound.text()),
  isCompleted: bound.truth(false),
  isActive: bound.truth(false),
  size: bound.oneOf(smallOrLarge)('large'),
  orientation: bound.oneOf(axis)('vertical'),
  index: integer(1),
  isLastStep: truth(false),
});

/**
 * Labels are made from step nodes, so `title` and `subtitle` have to stay compatible with
 * `StepDefinition`. The shared parameters also contain `index` and `isLastStep`, which aren't
 * declared here.
 */
export const TrackerLabelDefinition = record('TrackerLabelDefinition', {
  ...header,
  title: required(bound.text()),
  subtitle: required(bound.text()),
  size: present(bound.oneOf(smallOrLarge)('large')),
  orientation: present(bound.oneOf(axis)('vertical')),
});

export const BadgeStyleOverrides = record('BadgeStyleOverrides', {
  fontColor: bound.oneOf(color)(),
  backgroundColor: bound.oneOf(color)(),
  fontWeight: bound.oneOf(fontWeight)(),
  horizontalPadding: bound.real(),
  verticalPadding: bound.real(),
  borderRadius: bound.real(),
  fontSize: bound.oneOf(fontSize)(),
});

/**
 * The overrides can be written under two spellings.
 */
export const BadgeDefinition = record('BadgeDefinition', {
  ...header,
  text: required(bound.text()),
  color: bound.oneOf(oneOf(['blue', 'gray', 'purple', 'orange', 'red']))('blue'),
  styleOverrides: spelled(nested(BadgeStyleOverrides)(), 'stylesOverrides', 'styleOverrides'),
});

export const BadgeCategoryStyleOverrides = record('BadgeCategoryStyleOverrides', {
  fontColor: bound.oneOf(color)(),
  borderRadius: bound.real(),
  rightExternalPadding: bound.real(),
  leftExternalPadding: bound.real(),
  verticalExternalPadding: bound.real(),
  iconLeftPadding: bound.real(),
  iconRightPadding: bound.real(),
  iconColor: bound.oneOf(color)(),
  paddingIcon: bound.real(),
  fontSize: bound.oneOf(fontSize)(),
  disabledFontColor: bound.oneOf(color)(),
  pressedFontColor: bound.oneOf(color)(),
  fontWeight: bound.oneOf(fontWeight)(),
  icon: bound.text(),
});

/**
 * The spellings of the overrides stand in the opposite order from `BadgeDefinition`; check what
 * `spelled` does with the order before making them alike. The status is matched as spelled here,
 * so changing "dafaultStatus" would turn away documents that use it.
 */
export const BadgeCategoryDefinition = record('BadgeCategoryDefinition', {
  ...header,
  text: required(bound.text()),
  badgeType: bound.oneOf(oneOf(['static', 'interactive']))('static'),
  color: bound.oneOf(oneOf(['black', 'green', 'error', 'orange', 'purple', 'yellow']))('black'),
  icon: bound.text(),
  status: bound.oneOf(oneOf(['dafaultStatus', 'disabled']))('dafaultStatus'),
  onPressed: action(),
  styleOverrides: spelled(nested(BadgeCategoryStyleOverrides)(), 'styleOverrides', 'stylesOverrides'),
});

/**
 * `children` is a list of rows, each a list of cells: `[[a, b], [c]]` has two rows. Nothing here
 * demands rows of equal length. Columns are counted from 0, and a width is kept as text, so its
 * format isn't checked by this record.
 */
export const TableDefinition = record('TableDefinition', {
  ...header,
  children: required(listOf(nodes)()),
  /** By the number of the column: "FixedColumn:120", "FractionColumn:0.5" or "IntrinsicColumn". */
  columnWidths: mapOf(asText)(),
  semanticLabel: bound.text(),
});

/**
 * Height and width are numbers, but the margins of the divider are names of space tokens.
 */
export const TableCellStyleOverrides = record('TableCellStyleOverrides', {
  height: bound.real(),
  minWidth: bound.real(),
  defaultBackgroundColor: bound.oneOf(color)(),
  highlightBackgroundColor: bound.oneOf(color)(),
  labelsColor: bound.oneOf(color)(),
  labelsMaxLines: bound.integer(),
  topLabelFontFamily: bound.oneOf(fontFamily)(),
  topLabelFontSize: bound.oneOf(fontSize)(),
  topLabelLineHeight: bound.oneOf(lineHeight)(),
  topLabelFontWeight: bound.oneOf(fontWeight)(),
  bottomLabelFontFamily: bound.oneOf(fontFamily)(),
  bottomLabelFontSize: bound.oneOf(fontSize)(),
  bottomLabelLineHeight: bound.oneOf(lineHeight)(),
  bottomLabelFontWeight: bound.oneOf(fontWeight)(),
  dividerBottomMargin: bound.oneOf(space)(),
  dividerTopMargin: bound.oneOf(space)(),
});

/**
 * Only `label` is required; a `topLabel` can't stand in for it.
 */
export const TableCellDefinition = record('TableCellDefinition', {
  ...header,
  label: required(bound.text()),
  topLabel: bound.text(),
  leftContent: bound.node(),
  semanticLabel: bound.text(),
  typographyStyle: bound.oneOf(oneOf(['single', 'double']))('single'),
  alignment: bound.oneOf(leftOrRight)('left'),
  cellHighlight: bound.oneOf(onOff)('off'),
  styleOverrides: nested(TableCellStyleOverrides)(),
});

export const TableHeaderStyleOverrides = record('TableHeaderStyleOverrides', {
  height: bound.real(),
  minWidth: bound.real(),
  backgroundColor: bound.oneOf(color)(),
  fontFamily: bound.oneOf(fontFamily)(),
  fontSize: bound.oneOf(fontSize)(),
  lineHeight: bound.oneOf(lineHeight)(),
  fontWeight: bound.oneOf(fontWeight)(),
  labelColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  iconSize: bound.real(),
  dividerBottomMargin: bound.oneOf(space)(),
  dividerTopMargin: bound.oneOf(space)(),
});

/**
 * Unlike in a cell, the label may be left out, for example in a column that shows just an icon.
 */
export const TableHeaderDefinition = record('TableHeaderDefinition', {
  ...header,
  label: bound.text(),
  alignment: bound.oneOf(leftOrRight)('left'),
  icon: nested(IconDefinition)(),
  semanticLabel: bound.text(),
  styleOverrides: nested(TableHeaderStyleOverrides)(),
});

/**
 * The overrides come from the navigation definitions, so a field changed there changes what this
 * node accepts.
 */
export const CounterDefinition = record('CounterDefinition', {
  ...header,
  counter: bound.integer(0),
  size: bound.oneOf(smallOrLarge)('small'),
  styleOverrides: nested(CounterStyleOverrides)(),
});

/**
 * Apart from the icon, which is a node, these fields use the plain codecs without `bound`.
 */
export const BadgeLegacyProperties = record('BadgeLegacyProperties', {
  text: required(text()),
  textColor: text(),
  color: text('danger'),
  semanticLabel: text(),
  amount: integer(50),
  icon: node(),
});

/** A short step has its properties where a node has its type and parameters. */
function stepNode(step: JsonMap, place: JsonMap): JsonMap {
  // The order of the spreads decides who wins. In a full step, its own parameters beat the
  // tracker's: `size: 'small'` stays small in a large tracker. In a short step, the tracker's
  // values win. As second of three, `{ title: 'Packed', subtitle: '' }` gets these two plus
  // orientation, size, `index: 2` and `isLastStep: false`.
  const parameters = isMap(step.parameters) ? { ...place, ...step.parameters } : { ...step, ...place };
  // Other properties, such as a `key`, stay on the node. `type` comes after the spread, so any
  // type the step had is replaced.
  return { ...step, type: 'step', parameters };
}
