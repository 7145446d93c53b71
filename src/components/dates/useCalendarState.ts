import { useMemo, useState } from 'react';
import { CalendarStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import type { Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { Layer } from '../../engine/overlays/layer';
import { groupBy } from '../../records/groupBy';
import type { RecordOf } from '../../records/record';
import type { SentValues } from '../input';
import { useInput } from '../useInput';
import { useReportDocumentError } from '../useReportDocumentError';
import type { ChosenDays, DayLimits } from './chosenDays';
import { clampDay, type DaysSince1970, dayMs, parseDay, toIsoUtcMidnight } from './day';
import type { CalendarDefinition } from './definitions';
import { useToday } from './useToday';

type Properties = Pick<
  Resolved<RecordOf<typeof CalendarDefinition>>,
  'firstDay' | 'lastDay' | 'eventList' | 'onDaySelected' | 'onRangeSelected'
>;

/** The names under which the selected days are sent to the backend. */
interface RequestParameterNames {
  readonly day: string;
  readonly start: string;
  readonly end: string;
}

export interface DayEvent {
  readonly title: string;
  readonly variant: 'state1' | 'state2' | 'selected';
}

/**
 * The content of a calendar: which days can be selected, which events they have, and which days the shopper has
 * selected.
 */
export interface CalendarState extends DayLimits {
  readonly today: DaysSince1970;
  readonly events: ReadonlyMap<DaysSince1970, readonly DayEvent[]>;
  readonly chosen: ChosenDays;
  /**
   * Returns the days that are selected now. `chosen` can be out of date, because it contains the days that were
   * selected at the last render.
   */
  readonly current: () => ChosenDays;
  /** The focused day. The calendar shows the period that contains this day: one month, or two weeks. */
  readonly focused: DaysSince1970;
  focus(day: DaysSince1970): void;
  choose(chosen: ChosenDays, focused: DaysSince1970): void;
}

/**
 * Returns the content of a calendar and the functions that change it. If the calendar has a tray of its own, `getTray`
 * returns that tray, so that responses to the calendar's actions can close the tray.
 */
export function useCalendarState<P extends Properties>(
  self: Self<P>,
  properties: P,
  requestParameterNames: RequestParameterNames,
  getTray?: () => Layer | undefined,
): CalendarState {
  const { eventList } = properties;
  const { dateBoundaryInterval } = useStyle(CalendarStyle);
  const today = useToday();
  const { first, last } = readDayLimits(properties, today, dateBoundaryInterval / dayMs);
  /**
   * Clears the selection if a selected day is no longer available, because it has passed or the backend has changed the
   * limits.
   */
  const dropUnavailable = (days: ChosenDays): ChosenDays =>
    Object.values(days).every((day) => first <= day && day <= last) ? days : noDays;
  const selection = useInput(
    self,
    () => noDays,
    (days) => toRequestValues(dropUnavailable(days), requestParameterNames),
  );
  const current = () => dropUnavailable(selection.current());
  const chosen = current();
  const events = useMemo(() => groupEventsByDay(eventList), [eventList]);
  useReportDocumentError(self, describeWrongDayLimit(properties) ?? describeEventWithoutDate(eventList));
  const [focused = chosen.day ?? chosen.start ?? today, focus] = useState<DaysSince1970>();
  return {
    today,
    first,
    last,
    events,
    chosen,
    current,
    focused: clampDay(first, last, focused),
    focus,
    choose(days, focusedDay) {
      focus(focusedDay);
      selection.set(days);
      const values = selection.sent();
      const options = getTray && { layer: getTray() };
      if (days.day === undefined) selection.run(properties.onRangeSelected, JSON.stringify(values), values, options);
      else selection.run(properties.onDaySelected, toIsoUtcMidnight(days.day), values, options);
    },
  };
}

const noDays: ChosenDays = {};

function toRequestValues({ day, start, end }: ChosenDays, names: RequestParameterNames): SentValues {
  if (day !== undefined) return { [names.day]: toIsoUtcMidnight(day) };
  return { [names.start]: toIsoDateTimeOrNull(start), [names.end]: toIsoDateTimeOrNull(end) };
}

function toIsoDateTimeOrNull(day: DaysSince1970 | undefined): string | null {
  return day === undefined ? null : toIsoUtcMidnight(day);
}

/**
 * Returns the first and the last day that can be selected. Without `firstDay`, the first day is today, or `lastDay` if
 * that is earlier. Without `lastDay`, the last day is `defaultLengthDays` after today, or after `firstDay` if that is
 * later.
 */
function readDayLimits(
  { firstDay = '', lastDay = '' }: Properties,
  today: DaysSince1970,
  defaultLengthDays: number,
): DayLimits {
  const givenLast = parseDay(lastDay);
  const first = parseDay(firstDay) ?? Math.min(today, givenLast ?? today);
  const last = givenLast ?? Math.max(today, first) + defaultLengthDays;
  // The document may contain the first and the last day in the wrong order. Sort them, so that shoppers can still
  // choose a day.
  return { first: Math.min(first, last), last: Math.max(first, last) };
}

/** Returns an error message if `firstDay` or `lastDay` is wrong. */
function describeWrongDayLimit({ firstDay = '', lastDay = '' }: Properties): string | undefined {
  const isInvalid = [firstDay, lastDay].some((text) => text !== '' && parseDay(text) === undefined);
  if (isInvalid) return '"firstDay" or "lastDay" is not a date such as "2027-01-04".';
  const [first, last] = [parseDay(firstDay), parseDay(lastDay)];
  const isSwapped = first !== undefined && last !== undefined && last < first;
  return isSwapped ? '"lastDay" is before "firstDay".' : undefined;
}

/**
 * Returns the events by day. An event without a valid date is left out, because shoppers must not see it on a wrong
 * day.
 */
function groupEventsByDay(eventList: Properties['eventList']): ReadonlyMap<DaysSince1970, readonly DayEvent[]> {
  const datedEvents = eventList.flatMap((event) => {
    if (!event) return [];
    const { title = '', variant, date } = event;
    const day = parseDay(date);
    return day === undefined ? [] : { day, title, variant };
  });
  return groupBy(datedEvents, ({ day }) => day);
}

/** Returns an error message if an event has no valid date. */
function describeEventWithoutDate(eventList: Properties['eventList']): string | undefined {
  const index = eventList.findIndex((event) => event && parseDay(event.date) === undefined);
  return index < 0 ? undefined : `The event ${index} has no date.`;
}
