import { cssClass } from '../../design/cssClass';
import { eventVariant } from '../../design/inputEnumerations';
import { CalendarLegendItemStyle, EventMarkerStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { color, fontFamily, fontSize, fontWeight, lineHeight } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './calendarLegendItem.module.css';
import { eventMarkerClass } from './useDayClasses';

const CalendarLegendItemStyleOverrides = record('CalendarLegendItemStyleOverrides', {
  /** In pixels. */
  maxWidth: bound.real(),
  /** The height of the dot, in pixels. */
  markerHeight: bound.real(),
  /** The width of the dot, in pixels. */
  markerWidth: bound.real(),
  /** The height of the coloured field around the dot, in pixels. */
  markerContainerHeight: bound.real(),
  /** The width of the coloured field around the dot, in pixels. */
  markerContainerWidth: bound.real(),
  /** The background colour behind the dot. */
  markerContainerColor: bound.oneOf(color)(),
  /** The colour of the dot. */
  markerColor: bound.oneOf(color)(),
  labelColor: bound.oneOf(color)(),
  labelFontFamily: bound.oneOf(fontFamily)(),
  labelFontSize: bound.oneOf(fontSize)(),
  labelFontWeight: bound.oneOf(fontWeight)(),
  labelLineHeight: bound.oneOf(lineHeight)(),
});

const CalendarLegendItemDefinition = record('CalendarLegendItemDefinition', {
  ...header,
  /** The text that explains the colour. */
  label: required(bound.text()),
  /** The variant of the calendar events that this legend item explains. The item has the colour of these events. */
  variant: bound.oneOf(eventVariant)('state1'),
  styleOverrides: nested(CalendarLegendItemStyleOverrides)(),
});

/** Explains the colour of a day in a calendar. */
export const calendarLegendItem = component(
  CalendarLegendItemDefinition,
  ({ label, variant, styleOverrides: overrides = {} }, self) => {
    const style = useStyle(CalendarLegendItemStyle, overrides);
    const marker = eventMarkerClass(variant, useStyle(EventMarkerStyle), {
      height: overrides.markerHeight,
      width: overrides.markerWidth,
      color: overrides.markerColor,
    });
    const rowClass = cssClass({
      maxWidth: `min(${style.maxWidth}px, 100%)`,
      paddingBottom: style.bottomPadding,
      gap: style.labelLeftPadding,
    });
    const dayClass = cssClass({
      width: style.markerContainerWidth,
      height: style.markerContainerHeight,
      backgroundColor: overrides.markerContainerColor ?? style[`${variant}Color`],
    });
    return (
      <div {...self.root} className={`${layout.wide} ${css.item} ${rowClass}`}>
        <div className={`${css.day} ${dayClass}`}>
          <span className={marker} data-testid={self.partName('event_marker')} />
        </div>
        <Text {...textStyleOfPart(style, 'label')} testId={self.partName('text')}>
          {label}
        </Text>
      </div>
    );
  },
  { padding: 'no' },
);
