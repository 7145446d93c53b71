import { memo, type ReactNode } from 'react';
import { partName } from '../../engine/nodes/partName';
import css from './Calendar.module.css';
import type { ChosenDays, DayLimits } from './chosenDays';
import { type DaysSince1970, toUtcDate } from './day';
import { formatDayAsCapitalizedTitle } from './formatDayAsCapitalizedTitle';
import type { Period } from './periods';
import type { CalendarState, DayEvent } from './useCalendarState';
import type { DayClasses, DayState, MarkerState } from './useDayClasses';

interface CalendarPeriodProps extends Period, DayLimits, Pick<CalendarState, 'chosen' | 'events'> {
  readonly index: number;
  readonly isShown: boolean;
  readonly weeks: number;
  /**
   * The day that gets the focus when the Tab key reaches the table. The month of this day is the table's name for
   * screen readers.
   */
  readonly focusableDay: DaysSince1970;
  readonly today: DaysSince1970;
  readonly language: string;
  readonly classes: DayClasses;
  readonly name: string;
}

/** One period of a calendar (a month, or two weeks) as a table of days. `Calendar` handles taps and key presses. */
export const CalendarPeriod = memo(function CalendarPeriod(props: CalendarPeriodProps): ReactNode {
  const { index, isShown, firstSunday, weeks, focusableDay, language } = props;
  return (
    <table
      {...gridRole}
      className={css.leaf}
      inert={!isShown}
      aria-label={formatDayAsCapitalizedTitle(focusableDay, 'month', language)}
      style={{ insetInlineStart: `${index * 100}%` }}
    >
      <tbody>
        {Array.from({ length: weeks }, (_, week) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a week is identified by its position
          <tr key={week}>
            {Array.from({ length: 7 }, (_, weekday) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a day is identified by its position
              <DayCell key={weekday} period={props} day={firstSunday + 7 * week + weekday} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
});

/** Tells screen readers that cells can be selected, and that the arrow keys lead from one to the next. */
const gridRole = { role: 'grid' };

/** A day as a button. The days of a chosen range count as selected, including its start and end. */
function DayCell({ day, period }: { readonly day: DaysSince1970; readonly period: CalendarPeriodProps }): ReactNode {
  const { chosen, language, classes, name } = period;
  const isEnabled = isBetween(day, period.first, period.last);
  const events = isEnabled ? (period.events.get(day) ?? []) : [];
  const marker = findMarkerState(day, chosen, events);
  const label = [formatDayAsCapitalizedTitle(day, 'full', language), ...events.map(({ title }) => title)].join(', ');
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: cells of a grid support "aria-selected"
    <td aria-selected={isChosen(day, chosen) || isBetween(day, chosen.start, chosen.end)}>
      <button
        type="button"
        className={`${css.day} ${classes.days[findDayState(day, period, events)]}`}
        disabled={!isEnabled}
        tabIndex={day === period.focusableDay ? 0 : -1}
        aria-current={day === period.today ? 'date' : undefined}
        aria-label={label}
        data-day={day}
        data-testid={partName(name, cellTestId(day))}
      >
        {toUtcDate(day).getUTCDate().toLocaleString(language)}
        {marker && (
          <span className={`${css.marker} ${classes.markers[marker]}`} data-testid={partName(name, 'marker')} />
        )}
      </button>
    </td>
  );
}

/** Returns a test id with month, day and year, such as "cell_12_31_2026". */
function cellTestId(day: DaysSince1970): string {
  const date = toUtcDate(day);
  return `cell_${date.getUTCMonth() + 1}_${date.getUTCDate()}_${date.getUTCFullYear()}`;
}

/**
 * Returns the state that decides the colours of a day. If several states apply, the first one in the order below wins.
 * If a day has several events, only the first one counts.
 */
function findDayState(day: DaysSince1970, period: CalendarPeriodProps, [event]: readonly DayEvent[]): DayState {
  const { chosen, today, first, last, begin, end } = period;
  const isEnabled = isBetween(day, first, last);
  const isInShownPeriod = isBetween(day, begin, end);
  if (!isEnabled) return 'secondary';
  if (isChosen(day, chosen)) return 'selected';
  if (day === today || isBetween(day, chosen.start, chosen.end)) return 'current';
  // Days of the neighbouring months look like days that can't be selected, but a tap selects them.
  if (!isInShownPeriod) return 'secondary';
  // An event with the variant "selected" doesn't change the look of its day until the shopper selects that day.
  return event && event.variant !== 'selected' ? event.variant : 'defaultState';
}

function findMarkerState(
  day: DaysSince1970,
  chosen: ChosenDays,
  [event]: readonly DayEvent[],
): MarkerState | undefined {
  if (event && isChosen(day, chosen)) return 'selected';
  return event?.variant === 'selected' ? undefined : event?.variant;
}

/** Whether `day` is in the range from `first` to `last`, including both. False if `first` or `last` is missing. */
function isBetween(day: DaysSince1970, first: DaysSince1970 | undefined, last: DaysSince1970 | undefined): boolean {
  return first !== undefined && last !== undefined && first <= day && day <= last;
}

/** Whether the shopper tapped this day. The days between the start and the end of a range don't count. */
function isChosen(day: DaysSince1970, chosen: ChosenDays): boolean {
  return day === chosen.day || day === chosen.start || day === chosen.end;
}
