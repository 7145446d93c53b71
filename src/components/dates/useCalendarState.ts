import { useMemo, useState } from 'react';
import { CalendarStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import type { Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import type { Layer } from '../../engine/overlays/layer';
import type { RecordOf } from '../../records/record';
import type { SentValues } from '../input';
import { useInput } from '../input';
import { useReportDocumentError } from '../useReportDocumentError';
import type { ChosenDays, DayLimits } from './chosenDays';
import { clampDay, type Day, parseDay, toIsoString } from './day';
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
  /** The calendar shows the month (or the two weeks) with this day. */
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
  const { first, last, fault } = readLimits(today, firstDay, lastDay, dateBoundaryInterval / 86_400_000);
  /**
   * A selected day may no longer be available: it has passed, or the backend has changed the limits. Nothing is
   * selected then.
   */
  const emptyUnlessAvailable = (chosen: ChosenDays): ChosenDays =>
    Object.values(chosen).every((day) => first <= day && day <= last) ? chosen : noDays;
  const selection = useInput(
    self,
    () => noDays,
    (today) => toRequestValues(emptyUnlessAvailable(today), parameterNames),
  );
  const current = () => emptyUnlessAvailable(selection.current());
  const chosen = current();
  const { events, fault: eventFault } = useMemo(() => readEvents(eventList), [eventList]);
  useReportDocumentError(self, fault ?? eventFault);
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
    choose(next, day) {
      focus(day);
      selection.set(next);
      const options = getTray && { layer: getTray() };
      if (next.day !== undefined)
        selection.run(properties.onDaySelected, toIsoString(next.day), selection.sent(), options);
      else selection.run(properties.onRangeSelected, JSON.stringify(selection.sent()), selection.sent(), options);
    },
  };
}

const noDays: ChosenDays = {};

function toRequestValues({ day, start, end }: ChosenDays, names: ParameterNames): SentValues {
  if (day !== undefined) return { [names.day]: toIsoString(day) };
  return { [names.start]: toIsoStringOrNull(start), [names.end]: toIsoStringOrNull(end) };
}

function toIsoStringOrNull(day: Day | undefined): string | null {
  return day === undefined ? null : toIsoString(day);
}

/** Returns the first and the last day that can be selected. The default is today and `length` days after it. */
function readLimits(
  today: Day,
  firstDay = '',
  lastDay = '',
  defaultLengthDays: number,
): DayLimits & { readonly fault?: string } {
  const first = parseDay(firstDay);
  const last = parseDay(lastDay);
  if (first !== undefined && last !== undefined && last < first) {
    return { first: last, last: first, fault: '"lastDay" is before "firstDay".' };
  }
  const firstOrToday = first ?? Math.min(today, last ?? today);
  const isInvalid = (firstDay && first === undefined) || (lastDay && last === undefined);
  return {
    first: firstOrToday,
    last: last ?? Math.max(today, firstOrToday) + defaultLengthDays,
    ...(isInvalid && { fault: '"firstDay" or "lastDay" is not a date such as "2027-01-04".' }),
  };
}

/**
 * Returns the events by day. An event without a valid date is left out, because shoppers must not see it on a wrong
 * day.
 */
function readEvents(eventList: Properties['eventList']) {
  const events = new Map<Day, DayEvent[]>();
  let fault: string | undefined;
  for (const [index, event] of eventList.entries()) {
    if (!event) continue;
    const { title = '', variant, date } = event;
    const day = parseDay(date);
    if (day === undefined) fault ??= `The event ${index} has no date.`;
    else events.set(day, [...(events.get(day) ?? []), { title, variant }]);
  }
  return { events, fault };
}
