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

/** Under which names a component sends what is chosen. */
interface ParameterNames {
  readonly day: string;
  readonly start: string;
  readonly end: string;
}

export interface DayEvent {
  readonly title: string;
  readonly variant: 'state1' | 'state2' | 'selected';
}

/** What a calendar is about: which days can be chosen, what happens on them, and what the shopper has chosen. */
export interface CalendarState extends DayLimits {
  readonly today: Day;
  readonly events: ReadonlyMap<Day, readonly DayEvent[]>;
  readonly chosen: ChosenDays;
  /** The same at this moment, even if the screen doesn't show it yet. */
  readonly current: () => ChosenDays;
  /** The day that the calendar turns to. */
  readonly focused: Day;
  focus(day: Day): void;
  choose(chosen: ChosenDays, focused: Day): void;
}

/** `getTray` says in which tray the calendar is, when it has one of its own: that is what its answers can close. */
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
  /** A day may have passed, or the backend has taken it away. */
  const offered = (chosen: ChosenDays): ChosenDays =>
    Object.values(chosen).every((day) => first <= day && day <= last) ? chosen : noDays;
  const choice = useInput(
    self,
    () => noDays,
    (now) => toRequestValues(offered(now), parameterNames),
  );
  const current = () => offered(choice.current());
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
      choice.set(next);
      const from = getTray && { layer: getTray() };
      if (next.day !== undefined) choice.run(properties.onDaySelected, toIsoString(next.day), choice.sent(), from);
      else choice.run(properties.onRangeSelected, JSON.stringify(choice.sent()), choice.sent(), from);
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

/** Without limits of its own a calendar goes from today as far as its theme says, in days. */
function readLimits(now: Day, firstDay = '', lastDay = '', length: number): DayLimits & { readonly fault?: string } {
  const first = parseDay(firstDay);
  const last = parseDay(lastDay);
  if (first !== undefined && last !== undefined && last < first) {
    return { first: last, last: first, fault: '"lastDay" is before "firstDay".' };
  }
  const begin = first ?? Math.min(now, last ?? now);
  const isUnread = (firstDay && first === undefined) || (lastDay && last === undefined);
  return {
    first: begin,
    last: last ?? Math.max(now, begin) + length,
    ...(isUnread && { fault: '"firstDay" or "lastDay" is not a date such as "2027-01-04".' }),
  };
}

/** What happens on no day is left out: nobody must wait for it on a wrong one. */
function readEvents(eventList: Properties['eventList']) {
  const events = new Map<Day, DayEvent[]>();
  let fault: string | undefined;
  for (const [place, event] of eventList.entries()) {
    if (!event) continue;
    const { title = '', variant, date } = event;
    const day = parseDay(date);
    if (day === undefined) fault ??= `The event ${place} has no date.`;
    else events.set(day, [...(events.get(day) ?? []), { title, variant }]);
  }
  return { events, fault };
}
