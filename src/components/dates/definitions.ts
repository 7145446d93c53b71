import { calendarVariant, eventVariant, onOff } from '../../design/enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header, nodes } from '../../engine/nodes/node';
import { anything, integer, listOf, required, text, truth } from '../../records/kinds';
import { nested, prepared, record } from '../../records/record';

export const DateIndicatorItemStyleOverrides = record('DateIndicatorItemStyleOverrides', {
  highlightColor: bound.oneOf(color)(),
  fontColor: bound.oneOf(color)(),
});

const DateIndicatorItem = record('DateIndicatorItemDefinition', {
  ...header,
  weekDay: required(bound.text()),
  day: required(bound.integer()),
  dateItemHighlight: bound.oneOf(onOff)('off'),
  onTap: action(),
  semanticLabel: bound.text(),
  styleOverrides: nested(DateIndicatorItemStyleOverrides)(),
});

export const DateIndicatorItemDefinition = prepared(DateIndicatorItem, ({ weekDayShort, ...item }) => ({
  ...item,
  weekDay: item.weekDay ?? weekDayShort,
}));

export const DateIndicatorDefinition = record('DateIndicatorDefinition', {
  ...header,
  children: bound.nodes([]),
  semanticLabel: bound.text(),
});

/** What happens on a day. Without its date or variant it is left out, and the calendar stands. */
export const CalendarEvent = record('CalendarEvent', {
  /** Screen readers say it with the day. */
  title: bound.text(),
  /** The colours of its day. */
  variant: bound.oneOf(eventVariant)(),
  /** "2026-12-31". */
  date: bound.text(),
});

export const PavoEventMarkerStyleOverrides = record('PavoEventMarkerStyleOverrides', {
  height: bound.real(),
  width: bound.real(),
  color: bound.oneOf(color)(),
});

export const PavoCalendarDayCellStyleOverrides = record('PavoCalendarDayCellStyleOverrides', {
  height: bound.real(),
  width: bound.real(),
  labelFontFamily: bound.oneOf(fontFamily)(),
  labelFontSize: bound.oneOf(fontSize)(),
  labelFontWeight: bound.oneOf(fontWeight)(),
  labelColor: bound.oneOf(color)(),
  labelLineHeight: bound.oneOf(lineHeight)(),
  backgroundColor: bound.oneOf(color)(),
});

export const PavoCalendarStyleOverrides = record('PavoCalendarStyleOverrides', {
  selectedEventMarkerStyleOverrides: nested(PavoEventMarkerStyleOverrides)(),
  state1EventMarkerStyleOverrides: nested(PavoEventMarkerStyleOverrides)(),
  state2EventMarkerStyleOverrides: nested(PavoEventMarkerStyleOverrides)(),
  defaultStateDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  secondaryDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  selectedDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  currentDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  state1DayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  state2DayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  marginBottom: bound.oneOf(space)(),
  width: bound.real(),
  rowHeight: bound.real(),
  daysOfWeekHeight: bound.real(),
  headerWidth: bound.real(),
  headerTitleFontFamily: bound.oneOf(fontFamily)(),
  headerTitleFontSize: bound.oneOf(fontSize)(),
  headerTitleFontWeight: bound.oneOf(fontWeight)(),
  headerTitleLineHeight: bound.oneOf(lineHeight)(),
  headerTitleColor: bound.oneOf(color)(),
  daysOfWeekFontFamily: bound.oneOf(fontFamily)(),
  daysOfWeekFontSize: bound.oneOf(fontSize)(),
  daysOfWeekFontWeight: bound.oneOf(fontWeight)(),
  daysOfWeekLineHeight: bound.oneOf(lineHeight)(),
  daysOfWeekColor: bound.oneOf(color)(),
  headerMarginBottomMonth: bound.oneOf(space)(),
  headerMarginBottomTwoWeek: bound.oneOf(space)(),
});

export const CalendarDefinition = record('CalendarDefinition', {
  ...header,
  firstDay: bound.text(),
  lastDay: bound.text(),
  legendList: bound.nodes([]),
  eventList: listOf(CalendarEvent)([]),
  onDaySelected: action(),
  onRangeSelected: action(),
  /** Without effect. */
  controller: anything(),
  variant: bound.oneOf(calendarVariant)('month'),
  legendEnabled: bound.truth(false),
  rangeEnabled: bound.truth(false),
  semanticLabel: bound.text(),
  locale: bound.text(),
  styleOverrides: nested(PavoCalendarStyleOverrides)(),
});

export const CalendarLegendItemStyleOverrides = record('CalendarLegendItemStyleOverrides', {
  maxWidth: bound.real(),
  markerHeight: bound.real(),
  markerWidth: bound.real(),
  markerContainerHeight: bound.real(),
  markerContainerWidth: bound.real(),
  markerContainerColor: bound.oneOf(color)(),
  markerColor: bound.oneOf(color)(),
  labelColor: bound.oneOf(color)(),
  labelFontFamily: bound.oneOf(fontFamily)(),
  labelFontSize: bound.oneOf(fontSize)(),
  labelFontWeight: bound.oneOf(fontWeight)(),
  labelLineHeight: bound.oneOf(lineHeight)(),
});

export const CalendarLegendItemDefinition = record('CalendarLegendItemDefinition', {
  ...header,
  label: required(bound.text()),
  variant: bound.oneOf(eventVariant)('state1'),
  styleOverrides: nested(CalendarLegendItemStyleOverrides)(),
});

export const TrayDatePickerStyleOverrides = record('TrayDatePickerStyleOverrides', {
  calendarStyleOverrides: nested(PavoCalendarStyleOverrides)(),
  trayPadding: bound.oneOf(space)(),
});

export const TrayDatePickerDefinition = record('TrayDatePickerDefinition', {
  ...header,
  child: required(bound.node()),
  calendarVariant: bound.oneOf(calendarVariant)('month'),
  legendEnabled: bound.truth(false),
  locale: bound.text(),
  onDaySelected: action(),
  onRangeSelected: action(),
  rangeEnabled: bound.truth(false),
  legendList: bound.nodes([]),
  eventList: listOf(CalendarEvent)([]),
  firstDay: bound.text(),
  lastDay: bound.text(),
  styleOverrides: nested(TrayDatePickerStyleOverrides)(),
});

export const DateIndicatorItemLegacyProperties = record('DateIndicatorItemLegacyProperties', {
  weekDayShort: text(),
  day: integer(),
  hasItems: truth(),
  onTap: action(),
  indicator: truth(),
  semanticLabel: text(),
});

export const DateIndicatorLegacyProperties = record('DateIndicatorLegacyProperties', {
  dates: required(nodes()),
  selectedIndex: required(integer()),
  backgroundColor: text(),
});
