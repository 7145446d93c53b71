import { calendarVariant, eventVariant } from '../../design/enumerations';
import { color, fontFamily, fontSize, fontWeight, lineHeight, space } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { anything, placesOf, required } from '../../records/kinds';
import { nested, record } from '../../records/record';

/** What happens on a day. Without its date or variant it is left out, and the calendar stands. */
export const CalendarEvent = record('CalendarEvent', {
  /** Screen readers say it with the day. */
  title: bound.text(),
  /** The colours of its day. "selected" gives it none. */
  variant: required(bound.oneOf(eventVariant)()),
  /** "2026-12-31". */
  date: required(bound.text()),
});

const PavoEventMarkerStyleOverrides = record('PavoEventMarkerStyleOverrides', {
  height: bound.real(),
  width: bound.real(),
  color: bound.oneOf(color)(),
});

const PavoCalendarDayCellStyleOverrides = record('PavoCalendarDayCellStyleOverrides', {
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
  /** "2027-01-04", or today when not given. Every day from then to the last can be chosen. */
  firstDay: bound.text(),
  lastDay: bound.text(),
  legendList: bound.nodes([]),
  /**
   * A day that was chosen before is one of them, in the colours of a chosen day: the calendar knows only what is tapped. The
   * answer to another day moves it.
   */
  eventList: placesOf(CalendarEvent)([]),
  /** Gets "selectedDay": "2027-01-05T00:00:00.000Z". */
  onDaySelected: action(),
  /** Gets "startRange" for the first day, and with the last one "endRange", too. */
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
