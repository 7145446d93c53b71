import type { KeyboardEvent, ReactNode, SyntheticEvent } from 'react';
import { cssClass } from '../../design/cssClass';
import { onOff } from '../../design/enumerations';
import { DataVisDonutChartStyle } from '../../design/styles/charts';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { color, cssVar } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { listOf, required, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import { useReportDocumentError } from '../useReportDocumentError';
import { fractionsOfTotal, getRepeatingColor, isMissingOrEmptyList } from './chartParts';
import css from './donutChart.module.css';
import { Legend } from './Legend';
import { useChartTooltip } from './useChartTooltip';

/** One section of the ring. */
const DonutChartSection = record('DonutChartSection', {
  /** The name of the section. It appears in the legend. */
  categoryName: required(bound.text('')),
  /** Default: the next chart colour of the theme. */
  color: bound.oneOf(color)(),
  /** The size of the section, in relation to the other sections. A negative value counts as 0. */
  value: required(bound.real()),
  /** The value as shoppers read it, such as "$86". If null, the number itself is shown. */
  valueLabel: requiredOrNull(bound.text()),
  /** The name of the colour, for screen readers. */
  colorSemanticLabel: bound.text(),
});

const DonutChartDefinition = record('DonutChartDefinition', {
  /** Shows `totalLabel` and `centerLabel` in the middle of the ring. */
  center: bound.oneOf(onOff)('on'),
  /** Shows a list of the names and colours below the chart. */
  legend: bound.oneOf(onOff)('on'),
  /** Shows all sections in grey, and ignores taps. */
  disabled: bound.boolean(false),
  /** The sections, clockwise. */
  sections: listOf(DonutChartSection)([]),
  /** A large text in the middle of the ring, such as the total. */
  totalLabel: bound.text(),
  /** A small text below the total. */
  centerLabel: bound.text(),
});

/** The gap between two sections. */
const sectionGapPx = 2;

/** A ring whose sections show the parts of a total. A tap on a section shows its name and its value. */
export const donutChart = component(DonutChartDefinition, (properties, self) => {
  const { sections: definitions, center, legend, disabled, totalLabel, centerLabel } = properties;
  const style = useStyle(DataVisDonutChartStyle);
  const [showTooltip, renderTooltip] = useChartTooltip();
  const fractions = fractionsOfTotal(definitions.map(({ value }) => value));
  const sections = definitions.map(({ categoryName, color, value, valueLabel = String(value), ...section }, index) => ({
    ...section,
    valueLabel,
    category: categoryName,
    color: disabled ? style.sectionDisabledColor : (color ?? getRepeatingColor(style.defaultSectionColors, index)),
    ...fractions[index],
  }));
  const isEmpty = fractions.every(({ part }) => part === 0);
  const areAllSectionsInvalid = definitions.length === 0 && !isMissingOrEmptyList(self.document?.sections);
  useReportDocumentError(self, areAllSectionsInvalid ? undefined : describeInvalidValues(definitions, isEmpty));
  const { chartRadius: width, centerRadius } = style;
  const diameter = 2 * (width + centerRadius);
  const ring = { cx: diameter / 2, cy: diameter / 2, r: centerRadius + width / 2, strokeWidth: width };
  const gap = sectionGapPx / (2 * Math.PI * ring.r);
  const ringClass = cssClass({
    width: diameter,
    '--start': `${style.startDegreeOffset}deg`,
    '--pace': `${style.transitionDuration}ms`,
    '--pressed': style.sectionPressedOpacity,
  });
  return (
    <div {...self.root} className={`${layout.wide} ${css.chart}`}>
      <div className={`${css.place} ${ringClass}`}>
        {/* biome-ignore lint/a11y/noSvgWithoutTitle: each section has an `aria-label` */}
        <svg viewBox={`0 0 ${diameter} ${diameter}`} className={css.ring} data-testid={self.partName('pie_chart')}>
          {isEmpty && <circle {...ring} style={{ stroke: cssVar(style.sectionDisabledColor) }} />}
          {sections.map(({ category, valueLabel: value, color, part = 0, before = 0 }, index) => {
            const showTooltipOfSection = (event: SyntheticEvent) => showTooltip({ category, value, color }, event);
            return (
              <circle
                // biome-ignore lint/suspicious/noArrayIndexKey: a section is identified by its position
                key={index}
                {...ring}
                {...(disabled ? { role: 'img' } : buttonAttributes(showTooltipOfSection))}
                aria-label={`${category}: ${value}`}
                pathLength={1}
                style={{
                  stroke: cssVar(color),
                  strokeDasharray: `${part === 1 ? 1 : Math.max(0, part - gap)} 1`,
                  strokeDashoffset: -before,
                }}
              />
            );
          })}
        </svg>
        {center === 'on' && <CenterLabels totalLabel={totalLabel} centerLabel={centerLabel} self={self} />}
      </div>
      {legend === 'on' && (
        <Legend
          direction="vertical"
          space={style.legendTopSpacing}
          testId={self.root['data-testid']}
          items={sections}
        />
      )}
      {renderTooltip()}
    </div>
  );
});

interface CenterLabelsProps {
  readonly totalLabel: string | undefined;
  readonly centerLabel: string | undefined;
  readonly self: Self;
}

/** The texts in the middle of the ring. */
function CenterLabels({ totalLabel, centerLabel, self }: CenterLabelsProps): ReactNode {
  const style = useStyle(DataVisDonutChartStyle);
  return (
    <div className={css.center} data-testid="h_data_vis_donut_chart_center">
      {totalLabel && (
        <Text
          {...textStyleOfPart(style, 'totalLabel')}
          maxLines={1}
          align="center"
          isHeading={false}
          testId={self.partName('total_label')}
        >
          {totalLabel}
        </Text>
      )}
      {centerLabel && (
        <Text {...textStyleOfPart(style, 'centerLabel')} align="center" testId={self.partName('center_label')}>
          {centerLabel}
        </Text>
      )}
    </div>
  );
}

function describeInvalidValues(sections: readonly { readonly value: number }[], isEmpty: boolean): string | undefined {
  if (sections.some(({ value }) => value < 0)) return 'A section has a negative value.';
  return isEmpty ? 'All sections are 0, so the chart is empty.' : undefined;
}

/** Returns attributes that make an SVG element work like a button, also for keyboards and screen readers. */
function buttonAttributes(onPress: (event: SyntheticEvent) => void) {
  return {
    role: 'button',
    tabIndex: 0,
    onClick: onPress,
    onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      event.preventDefault();
      onPress(event);
    },
  };
}
