/*
 * Declares the fields of the two charts and of their entries as records. Each chart record holds a
 * list of entry records, which is empty by default. The display switches start as `on` and
 * `disabled` as false, so a document needs to name only what differs.
 */
import { onOff } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { listOf, required } from '../../records/kinds';
import { record } from '../../records/record';

/**
 * Must stand above the chart record, because `listOf(BarChartGroup)` reads this constant as soon
 * as the module loads.
 */
export const BarChartGroup = record('BarChartGroup', {
  xAxisLabel: required(bound.text()),
  color: bound.oneOf(color)(),
  value: required(bound.real()),
  valueLabel: required(bound.text()),
  colorSemanticLabel: bound.text(),
});

export const BarChartDefinition = record('BarChartDefinition', {
  ...header,
  yAxisLabel: bound.oneOf(onOff)('on'),
  xAxisLabel: bound.oneOf(onOff)('on'),
  xAxisGridLine: bound.oneOf(onOff)('on'),
  value: bound.oneOf(onOff)('on'),
  legend: bound.oneOf(onOff)('on'),
  disabled: bound.truth(false),
  groups: listOf(BarChartGroup)([]),
});

export const DonutChartSection = record('DonutChartSection', {
  categoryName: required(bound.text()),
  color: bound.oneOf(color)(),
  value: required(bound.real()),
  valueLabel: required(bound.text()),
  colorSemanticLabel: bound.text(),
});

/**
 * The two texts for the middle have no default, unlike the switches.
 */
export const DonutChartDefinition = record('DonutChartDefinition', {
  center: bound.oneOf(onOff)('on'),
  legend: bound.oneOf(onOff)('on'),
  disabled: bound.truth(false),
  sections: listOf(DonutChartSection)([]),
  totalLabel: bound.text(),
  centerLabel: bound.text(),
});
