import { memo, type ReactNode } from 'react';
import { partName } from '../../engine/nodes/partName';
import css from './Calendar.module.css';
import type { Chosen, Limits } from './chosen';
import { type Day, toDate } from './day';
import type { LeafDays } from './leaves';
import type { DayLooks, DayState, MarkerState } from './useDayLooks';
import type { DayEvent, Days } from './useDays';
import { writeDay } from './writeDay';

interface LeafProps extends LeafDays, Limits, Pick<Days, 'chosen' | 'events'> {
  readonly place: number;
  readonly isShown: boolean;
  readonly weeks: number;
  /** Where keyboards enter it. Its month is what the leaf is called. */
  readonly entry: Day;
  readonly today: Day;
  readonly language: string;
  readonly looks: DayLooks;
  readonly name: string;
}

/** A month, or two weeks. Taps and keys are seen to by the calendar around it. */
export const Leaf = memo(function Leaf(props: LeafProps): ReactNode {
  const { place, isShown, corner, weeks, entry, language } = props;
  return (
    <table
      {...toChooseFrom}
      className={css.leaf}
      inert={!isShown}
      aria-label={writeDay(entry, 'month', language)}
      style={{ insetInlineStart: `${place * 100}%` }}
    >
      <tbody>
        {Array.from({ length: weeks }, (_, week) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a week is its place
          <tr key={week}>
            {Array.from({ length: 7 }, (_, weekday) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: see above
              <DayCell key={weekday} leaf={props} day={corner + 7 * week + weekday} />
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
});

/** Its cells can be selected, and arrow keys go from one to the next. */
const toChooseFrom = { role: 'grid' };

function DayCell({ day, leaf }: { readonly day: Day; readonly leaf: LeafProps }): ReactNode {
  const { first, last, chosen, language, looks, name } = leaf;
  const isOut = day < first || day > last;
  const events = isOut ? [] : (leaf.events.get(day) ?? []);
  const marker = markerOf(day, chosen, events);
  const { start = chosen.day, end = start } = chosen;
  const date = toDate(day);
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the cells of a grid have it
    <td aria-selected={start !== undefined && end !== undefined && start <= day && day <= end}>
      <button
        type="button"
        className={`${css.day} ${looks.days[stateOf(day, leaf, events)]}`}
        disabled={isOut}
        tabIndex={day === leaf.entry ? 0 : -1}
        aria-current={day === leaf.today ? 'date' : undefined}
        aria-label={[writeDay(day, 'full', language), ...events.map(({ title }) => title)].join(', ')}
        data-day={day}
        data-testid={partName(name, `cell_${date.getUTCMonth() + 1}_${date.getUTCDate()}_${date.getUTCFullYear()}`)}
      >
        {date.getUTCDate().toLocaleString(language)}
        {marker && <span className={`${css.marker} ${looks.markers[marker]}`} data-testid={partName(name, 'marker')} />}
      </button>
    </td>
  );
}

/** The first of these that is true. */
function stateOf(day: Day, leaf: LeafProps, [event]: readonly DayEvent[]): DayState {
  const { start, end = start } = leaf.chosen;
  if (day < leaf.first || day > leaf.last) return 'secondary';
  if (isEnd(day, leaf.chosen)) return 'selected';
  if (day === leaf.today) return 'current';
  if (start !== undefined && end !== undefined && start < day && day < end) return 'current';
  if (day < leaf.begin || day > leaf.end) return 'secondary';
  return event && event.variant !== 'selected' ? event.variant : 'defaultState';
}

function markerOf(day: Day, chosen: Chosen, [event]: readonly DayEvent[]): MarkerState | undefined {
  if (event && isEnd(day, chosen)) return 'selected';
  return event?.variant === 'selected' ? undefined : event?.variant;
}

/** Chosen by itself, not only between two others. */
function isEnd(day: Day, chosen: Chosen): boolean {
  return day === chosen.day || day === chosen.start || day === chosen.end;
}
