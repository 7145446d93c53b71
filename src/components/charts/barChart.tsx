import type { ReactNode } from 'react';
import { type CssDeclarations, cssClass } from '../../design/cssClass';
import { onOff } from '../../design/enumerations';
import { toTextScaledLength } from '../../design/fontScale';
import { DataVisBarChartStyle } from '../../design/styles/charts';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { type BorderToken, type ColorToken, color, cssVar } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { listOf, required, requiredOrNull } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { HeightLimit } from '../text/heightLimit';
import { Text } from '../text/Text';
import { useReportDocumentError } from '../useReportDocumentError';
import css from './barChart.module.css';
import { getRepeatingColor, isMissingOrEmptyList } from './chartParts';
import { roundGridLinesAroundZeroAndValues } from './gridLines';
import { Legend } from './Legend';
import { useChartTooltip } from './useChartTooltip';

/** One bar. */
const BarChartGroup = record('BarChartGroup', {
  /** The name of the bar. It appears below the bar and in the legend. */
  xAxisLabel: required(bound.text('')),
  /** Default: the next chart colour of the theme. */
  color: bound.oneOf(color)(),
  /** The height of the bar. Bars with a negative value point down. */
  value: required(bound.real()),
  /** The value as shoppers read it, such as "42 %". If null, the number itself is shown. */
  valueLabel: requiredOrNull(bound.text()),
  /** The name of the colour, for screen readers. */
  colorSemanticLabel: bound.text(),
});

const BarChartDefinition = record('BarChartDefinition', {
  ...header,
  /** Shows the numbers on the left of the chart. */
  yAxisLabel: bound.oneOf(onOff)('on'),
  /** Shows the names below the bars. */
  xAxisLabel: bound.oneOf(onOff)('on'),
  /** Shows horizontal lines behind the bars. */
  xAxisGridLine: bound.oneOf(onOff)('on'),
  /** Shows the values above the bars. */
  value: bound.oneOf(onOff)('on'),
  /** Shows a list of the names and colours below the chart. */
  legend: bound.oneOf(onOff)('on'),
  /** Shows all bars in grey, and ignores taps. */
  disabled: bound.boolean(false),
  /** The bars, from left to right. */
  groups: listOf(BarChartGroup)([]),
});

/**
 * A chart with vertical bars. A tap on a bar shows its name and its value. If the bars don't fit, they scroll sideways.
 */
export const barChart = component(BarChartDefinition, (properties, self) => {
  const { groups, legend, disabled } = properties;
  const style = useStyle(DataVisBarChartStyle);
  const [showTooltip, renderTooltip] = useChartTooltip();
  useReportDocumentError(
    self,
    isMissingOrEmptyList(self.document?.groups) ? 'The chart has no "groups", so it is empty.' : undefined,
  );
  const bars = groups.map(({ xAxisLabel, color, value, valueLabel = String(value), ...group }, index) => ({
    ...group,
    value,
    valueLabel,
    category: xAxisLabel,
    color: disabled ? style.barDisabledColor : (color ?? getRepeatingColor(style.defaultBarColors, index)),
  }));
  const gridLineClass = properties.xAxisGridLine === 'on' ? css.line : '';
  const lines = roundGridLinesAroundZeroAndValues(bars.map(({ value }) => value));
  const [lowest = 0] = lines;
  const range = (lines.at(-1) ?? 0) - lowest;
  return (
    <div {...self.root} className={`${layout.wide} ${css.chart}`}>
      <div className={`${css.plot} ${plotClass(properties, style)}`} data-testid={self.partName('bar_chart')}>
        {properties.yAxisLabel === 'on' && (
          // Each number is centred on a grid line, in a box with a height of 0. The `HeightLimit` "none" keeps the
          // texts from shrinking to fit into this box.
          <HeightLimit value="none">
            <GridLineNumbers lines={lines} style={style} self={self} />
          </HeightLimit>
        )}
        <div className={css.lines}>
          {lines.map((line) => (
            <hr key={line} className={line === 0 ? css.ground : gridLineClass} />
          ))}
        </div>
        <ul className={css.bars}>
          {bars.map(({ category, value, valueLabel, color }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is identified by its position
            <li key={index}>
              <button
                type="button"
                className={css.column}
                disabled={disabled}
                aria-label={`${category}: ${valueLabel}`}
                onClick={(event) => showTooltip({ category, value: valueLabel, color }, event)}
                style={
                  {
                    '--color': cssVar(color),
                    '--below': `${((Math.min(0, value) - lowest) / range) * 100}%`,
                    '--height': `${(Math.abs(value) / range) * 100}%`,
                  } as CssDeclarations
                }
              >
                {properties.xAxisLabel === 'on' && (
                  // A long name is cut off after three lines, because the bars need the rest of the height. The legend
                  // shows the whole name.
                  <Label style={style} testId={self.partName(`title_${category}`)} maxLines={3}>
                    {category}
                  </Label>
                )}{' '}
                <span className={css.space}>
                  {properties.value === 'on' && (
                    <Text {...textStyleOfPart(style, 'tooltip')} className={css.value}>
                      {valueLabel}
                    </Text>
                  )}
                  <span className={css.bar} />
                </span>
              </button>
            </li>
          ))}
        </ul>
      </div>
      {legend === 'on' && (
        <Legend direction="horizontal" space={style.legendTopSpacing} testId={self.root['data-testid']} items={bars} />
      )}
      {renderTooltip()}
    </div>
  );
});

type Properties = Resolved<RecordOf<typeof BarChartDefinition>>;

function plotClass({ value, xAxisLabel }: Properties, style: DataVisBarChartStyle): string {
  const valueHeight = `calc(${cssVar(style.tooltipLineHeight)} + ${cssVar(style.tooltipMargin)})`;
  return cssClass({
    height: style.chartHeight,
    minHeight: `min(9rem, ${style.chartHeight}px)`,
    '--pace': `${style.transitionDuration}ms`,
    '--width': style.barWidth,
    '--pressed': style.barPressedOpacity,
    '--gap': style.tooltipMargin,
    '--grid': solidLine(style.gridStrokeWidth, style.gridColor),
    '--ground': solidLine(style.bottomBorderStrokeWidth, style.bottomBorderColor),
    // Leaves room above the highest bar for its value, and room below the bars for their names.
    '--top': value === 'on' ? valueHeight : spaceWithoutTextPx,
    '--bottom': xAxisLabel === 'on' ? toTextScaledLength(style.bottomLabelReservedSize) : spaceWithoutTextPx,
  });
}

const spaceWithoutTextPx = 8;

function solidLine(width: BorderToken, color: ColorToken): string {
  return `${cssVar(width)} solid ${cssVar(color)}`;
}

interface NumbersProps {
  readonly lines: readonly number[];
  readonly style: DataVisBarChartStyle;
  readonly self: Self;
}

/** The numbers beside the grid lines. They are hidden from screen readers, which read the value of each bar instead. */
function GridLineNumbers({ lines, style, self }: NumbersProps): ReactNode {
  return (
    <div className={css.numbers} aria-hidden="true">
      {lines.map((line) => (
        <Label key={line} style={style} testId={self.partName(`label_${line}`)}>
          {String(line)}
        </Label>
      ))}
    </div>
  );
}

interface LabelProps {
  readonly style: DataVisBarChartStyle;
  readonly testId: string | undefined;
  readonly maxLines?: number;
  readonly children: string;
}

function Label({ style, testId, maxLines, children }: LabelProps): ReactNode {
  return (
    <Text {...textStyleOfPart(style, 'label')} maxLines={maxLines} className={css.label} testId={testId}>
      {children}
    </Text>
  );
}
