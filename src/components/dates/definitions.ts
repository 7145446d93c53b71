import { calendarVariant, eventVariant } from '../../design/inputEnumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { anyValue, listWithGapsOf, required } from '../../records/codecs';
import { nested, record } from '../../records/record';

/** An event on one day. An event without a date or a variant is ignored. */
export const CalendarEvent = record('CalendarEvent', {
  /** The name of the event. Only screen readers use it. */
  title: bound.text(),
  /**
   * Determines the colours of the day. A `legendList` can explain the colours. With "selected", the day looks like a
   * day without an event until the shopper selects it.
   */
  variant: required(bound.oneOf(eventVariant)()),
  /** The day, such as "2026-12-31". */
  date: required(bound.text()),
});

/** The style of the dot that marks a day with an event. */
const PavoEventMarkerStyleOverrides = record('PavoEventMarkerStyleOverrides', {
  /** In pixels. */
  height: bound.real(),
  /** In pixels. */
  width: bound.real(),
  color: bound.oneOf(color)(),
});

/** The style of a day. */
const PavoCalendarDayCellStyleOverrides = record('PavoCalendarDayCellStyleOverrides', {
  /** In pixels. */
  height: bound.real(),
  /** In pixels. */
  width: bound.real(),
  labelFontFamily: bound.oneOf(fontFamily)(),
  labelFontSize: bound.oneOf(fontSize)(),
  labelFontWeight: bound.oneOf(fontWeight)(),
  labelColor: bound.oneOf(color)(),
  labelLineHeight: bound.oneOf(lineHeight)(),
  backgroundColor: bound.oneOf(color)(),
});

export const PavoCalendarStyleOverrides = record('PavoCalendarStyleOverrides', {
  /** The style of the dot that marks a selected day with an event. */
  selectedEventMarkerStyleOverrides: nested(PavoEventMarkerStyleOverrides)(),
  /** The style of the dot that marks a day with an event of the variant "state1". */
  state1EventMarkerStyleOverrides: nested(PavoEventMarkerStyleOverrides)(),
  /** The style of the dot that marks a day with an event of the variant "state2". */
  state2EventMarkerStyleOverrides: nested(PavoEventMarkerStyleOverrides)(),
  /** The style of the days without an event. */
  defaultStateDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  /** The style of the days that can't be selected, and of the days of the previous and the next month. */
  secondaryDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  /** The style of the selected day, or of the first and the last day of the selected range. */
  selectedDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  /** The style of today's cell, and of the cells inside the selected range. */
  currentDayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  /** The style of the days that have an event of the variant "state1". */
  state1DayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  /** The style of the days that have an event of the variant "state2". */
  state2DayCellStyleOverrides: nested(PavoCalendarDayCellStyleOverrides)(),
  /** The space below the calendar. */
  marginBottom: bound.oneOf(space)(),
  /** The maximum width, in pixels. */
  width: bound.real(),
  /** The height of a week, in pixels. */
  rowHeight: bound.real(),
  /** The height of the row with the names of the weekdays, in pixels. */
  daysOfWeekHeight: bound.real(),
  /** The width of the month's name, in pixels. */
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
  /** The space below the month's name, with the variant "month". */
  headerMarginBottomMonth: bound.oneOf(space)(),
  /** The space below the month's name, with the variant "twoWeek". */
  headerMarginBottomTwoWeek: bound.oneOf(space)(),
});

export const CalendarDefinition = record('CalendarDefinition', {
  ...header,
  /** The first day that shoppers can select, such as "2027-01-04". Default: today. */
  firstDay: bound.text(),
  /** The last day that shoppers can select. Default: one year after today, or after `firstDay` if that is later. */
  lastDay: bound.text(),
  /**
   * Nodes of the type "calendarLegendItem", which explain the colours of the events. They are only shown if
   * `legendEnabled` is true.
   */
  legendList: bound.nodes([]),
  /**
   * The days to mark with a colour. To show a day as selected at first, mark this day in the colours of a selected day.
   * When the shopper selects another day, the backend must send a new document that marks the other day instead.
   */
  eventList: listWithGapsOf(CalendarEvent)([]),
  /**
   * The action that runs when a day is selected. The backend receives the day as `selectedDay`, such as
   * "2027-01-05T00:00:00.000Z".
   */
  onDaySelected: action(),
  /**
   * The action that runs when the first day of a range is selected, and again for the last day. The backend receives
   * `startRange`, and then also `endRange`.
   */
  onRangeSelected: action(),
  /** Has no effect. */
  controller: anyValue(),
  /** The period that the calendar shows at a time: one month, or two weeks. */
  variant: bound.oneOf(calendarVariant)('month'),
  /** Shows the `legendList` below the calendar. */
  legendEnabled: bound.boolean(false),
  /** If true, shoppers select a range of days instead of a single day. */
  rangeEnabled: bound.boolean(false),
  /** The name of the calendar for screen readers. */
  semanticLabel: bound.text(),
  /** The language of the month and weekday names, such as "es-CO". Default: the language of the app. */
  locale: bound.text(),
  styleOverrides: nested(PavoCalendarStyleOverrides)(),
});
