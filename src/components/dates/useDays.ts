import { useMemo, useState } from 'react';
import { CalendarStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import type { Self } from '../../engine/nodes/component';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { useChoice } from '../choices/useChoice';
import { useMistake } from '../useMistake';
import type { Chosen, Limits } from './chosen';
import { type Day, readDay, today, within } from './day';
import type { CalendarDefinition } from './definitions';

type Properties = Pick<Settled<Of<typeof CalendarDefinition>>, 'firstDay' | 'lastDay' | 'eventList'>;

export interface DayEvent {
  readonly title: string;
  readonly variant: 'state1' | 'state2' | 'selected';
}

/** What a calendar is about: which days can be chosen, what happens on them, and what the shopper has chosen. */
export interface Days extends Limits {
  readonly events: ReadonlyMap<Day, readonly DayEvent[]>;
  readonly chosen: Chosen;
  /** The same at this moment, even if the screen doesn't show it yet. */
  readonly current: () => Chosen;
  /** The day that the calendar turns to. */
  readonly focused: Day;
  focus(day: Day): void;
  choose(chosen: Chosen, focused: Day): void;
}

/** `onChosen` hears of each choice of the shopper's. */
export function useDays<P extends Properties>(
  type: string,
  self: Self<P>,
  { firstDay, lastDay, eventList }: Properties,
  onChosen: (chosen: Chosen) => void,
): Days {
  const { dateBoundaryInterval } = useStyle(CalendarStyle);
  const choice = useChoice(self, () => nothing);
  const chosen = choice.current();
  const { first, last, fault } = limitsOf(firstDay, lastDay, dateBoundaryInterval / 86_400_000);
  const { events, fault: eventFault } = useMemo(() => eventsOf(eventList), [eventList]);
  useMistake(type, self, fault ?? eventFault);
  const [focused, focus] = useState(() => chosen.day ?? chosen.start ?? today());
  return {
    first,
    last,
    events,
    chosen,
    current: choice.current,
    focused: within(first, last, focused),
    focus,
    choose(next, day) {
      focus(day);
      choice.choose(next);
      onChosen(next);
    },
  };
}

const nothing: Chosen = {};

/** Without limits of its own a calendar goes from today as far as its theme says, in days. */
function limitsOf(firstDay = '', lastDay = '', length: number): Limits & { readonly fault?: string } {
  const now = today();
  const first = readDay(firstDay);
  const last = readDay(lastDay);
  if (first !== undefined && last !== undefined && last < first) {
    return { first: last, last: first, fault: 'The last day comes before the first one.' };
  }
  const begin = first ?? Math.min(now, last ?? now);
  const isUnread = (firstDay && first === undefined) || (lastDay && last === undefined);
  return {
    first: begin,
    last: last ?? Math.max(now, begin) + length,
    ...(isUnread && { fault: "The first or the last day can't be read." }),
  };
}

/** What happens on no day, or is of no kind, is left out: nobody must wait for it on a wrong one. */
function eventsOf(eventList: Properties['eventList']) {
  const events = new Map<Day, DayEvent[]>();
  let fault: string | undefined;
  for (const [place, { title = '', variant, date = '' }] of eventList.entries()) {
    const day = readDay(date);
    if (day === undefined || !variant) fault ??= `The event ${place} has no ${variant ? 'date' : 'variant'}.`;
    else events.set(day, [...(events.get(day) ?? []), { title, variant }]);
  }
  return { events, fault };
}
