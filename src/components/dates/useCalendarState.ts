import { useMemo, useState } from 'react';
import { CalendarStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import type { Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { Layer } from '../../engine/overlays/layer';
import { groupBy } from '../../records/groupBy';
import type { RecordOf } from '../../records/record';
import type { SentValues } from '../input';
import { useInput } from '../input';
import { useReportFaultOfDocument } from '../useReportFaultOfDocument';
import type { ChosenDays, DayLimits } from './chosenDays';
import { clampDay, type Day, dayMs, parseDay, toIsoDateTime } from './day';
import type { CalendarDefinition } from './definitions';
import { useToday } from './useToday';

type Properties = Pick<
  Resolved<RecordOf<typeof CalendarDefinition>>,
  'firstDay' | 'lastDay' | 'eventList' | 'onDaySelected' | 'onRangeSelected'
>;

/** The names under which the selected days are sent to the backend. */
interface ParameterNames {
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
  readonly today: Day;
  readonly events: ReadonlyMap<Day, readonly DayEvent[]>;
  readonly chosen: ChosenDays;
  /** Returns the selected days at this moment, even if they aren't drawn yet. */
  readonly current: () => ChosenDays;
  /** A day in the period (a month or two weeks) that the calendar shows. */
  readonly focused: Day;
  focus(day: Day): void;
  choose(chosen: ChosenDays, focused: Day): void;
}

/**
 * Returns the content of a calendar and the functions that change it. If the calendar has a tray of its own, `getTray`
 * returns it, so that responses to the calendar's actions can close it.
 */
export function useCalendarState<P extends Properties>(
  self: Self<P>,
  properties: P,
  parameterNames: ParameterNames,
  getTray?: () => Layer | undefined,
): CalendarState {
  const { firstDay, lastDay, eventList } = properties;
  const { dateBoundaryInterval } = useStyle(CalendarStyle);
  const today = useToday();
  const { first, last, error } = readDayLimits(today, dateBoundaryInterval / dayMs, firstDay, lastDay);
  /**
   * A selected day may no longer be available: it has passed, or the backend has changed the limits. Nothing is
   * selected then.
   */
  const noneIfUnavailable = (days: ChosenDays): ChosenDays =>
    Object.values(days).every((day) => first <= day && day <= last) ? days : noDays;
  const selection = useInput(
    self,
    () => noDays,
    (days) => toRequestValues(noneIfUnavailable(days), parameterNames),
  );
  const current = () => noneIfUnavailable(selection.current());
  const chosen = current();
  const events = useMemo(() => groupEventsByDay(eventList), [eventList]);
  useReportFaultOfDocument(self, error ?? findEventWithoutDate(eventList));
  const [focused = chosen.day ?? chosen.start ?? today, focus] = useState<Day>();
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
      else selection.run(properties.onDaySelected, toIsoDateTime(days.day), values, options);
    },
  };
}

const noDays: ChosenDays = {};

function toRequestValues({ day, start, end }: ChosenDays, names: ParameterNames): SentValues {
  if (day !== undefined) return { [names.day]: toIsoDateTime(day) };
  return { [names.start]: toIsoDateTimeOrNull(start), [names.end]: toIsoDateTimeOrNull(end) };
}

function toIsoDateTimeOrNull(day: Day | undefined): string | null {
  return day === undefined ? null : toIsoDateTime(day);
}

/**
 * Reads the first and the last day that can be selected. `firstDay` defaults to today, or to `lastDay` if that is in
 * the past. `lastDay` defaults to `defaultLengthDays` after today, or after `firstDay` if that is later than today.
 */
function readDayLimits(today: Day, defaultLengthDays: number, firstDay = '', lastDay = '') {
  const first = parseDay(firstDay);
  const last = parseDay(lastDay);
  if (first !== undefined && last !== undefined && last < first) {
    // With the two days swapped, shoppers can still choose a day.
    return { first: last, last: first, error: '"lastDay" is before "firstDay".' };
  }
  const firstOrDefault = first ?? Math.min(today, last ?? today);
  const lastOrDefault = last ?? Math.max(today, firstOrDefault) + defaultLengthDays;
  const isInvalid = (firstDay !== '' && first === undefined) || (lastDay !== '' && last === undefined);
  const error = isInvalid ? '"firstDay" or "lastDay" is not a date such as "2027-01-04".' : undefined;
  return { first: firstOrDefault, last: lastOrDefault, error };
}

/**
 * Returns the events by day. An event without a valid date is left out, because shoppers must not see it on a wrong
 * day.
 */
function groupEventsByDay(eventList: Properties['eventList']): ReadonlyMap<Day, readonly DayEvent[]> {
  const datedEvents = eventList.flatMap((event) => {
    if (!event) return [];
    const { title = '', variant, date } = event;
    const day = parseDay(date);
    return day === undefined ? [] : { day, title, variant };
  });
  return groupBy(datedEvents, ({ day }) => day);
}

/** Returns an error message if an event has no valid date. */
function findEventWithoutDate(eventList: Properties['eventList']): string | undefined {
  const index = eventList.findIndex((event) => event && parseDay(event.date) === undefined);
  return index < 0 ? undefined : `The event ${index} has no date.`;
}
