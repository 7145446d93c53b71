import { type KeyboardEvent, type ReactNode, useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { flushSync } from 'react-dom';
import { look } from '../../design/look';
import { CalendarStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeList } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { resolveLanguage } from '../../platform/resolveLanguage';
import { copyWith } from '../../records/record';
import layout from '../layout/layout.module.css';
import { named } from '../named';
import css from './Calendar.module.css';
import { type Chosen, tapped } from './chosen';
import { type Day, within } from './day';
import { dayByKey } from './dayByKey';
import { CalendarDefinition } from './definitions';
import { Head } from './Head';
import { Leaf } from './Leaf';
import { leafAt, leafOf, type Variant, weeks } from './leaves';
import { useDayLooks } from './useDayLooks';
import { type Days, useDays } from './useDays';
import { useLeaves } from './useLeaves';
import { writeDay } from './writeDay';

interface CalendarProps extends LeavesProps {
  /** Explains the colours of the days. */
  readonly legend: readonly NodeDefinition[];
  readonly styleOverrides?: Partial<CalendarStyle> | undefined;
  readonly label?: string | undefined;
}

interface LeavesProps {
  readonly days: Days;
  readonly variant: Variant;
  readonly isRange: boolean;
  /** The language that the document asks for. */
  readonly locale?: string | undefined;
  /** Inner parts have names also when the calendar has none. */
  readonly testId?: string | undefined;
}

/** Days to choose from, a month or two weeks at a time. */
export function Calendar({ legend, styleOverrides, label, ...props }: CalendarProps): ReactNode {
  const { days, variant, testId } = props;
  const theme = useStyle(CalendarStyle);
  const style = useMemo(() => copyWith(theme, styleOverrides), [theme, styleOverrides]);
  return (
    <div className={`${layout.wide} ${css.calendar}`} data-testid={testId} {...named(label)}>
      <div className={`${css.days} ${look({ maxWidth: style.width, marginBottom: style.marginBottom })}`}>
        {/* With another first day each leaf has another place. */}
        <Leaves key={`${variant} ${leafAt(0, variant, days.first).begin}`} {...props} style={style} />
      </div>
      {legend.length > 0 && (
        <div className={css.legend}>
          <NodeList nodes={legend} />
        </div>
      )}
    </div>
  );
}

const names = { day: 'selectedDay', start: 'startRange', end: 'endRange' };

/** Days to choose from: one, or the first and the last one of a range. */
export const calendar = component(CalendarDefinition, (properties, self) => (
  <Calendar
    days={useDays(self, properties, names)}
    variant={properties.variant}
    isRange={properties.rangeEnabled}
    locale={properties.locale}
    legend={properties.legendEnabled ? properties.legendList : []}
    styleOverrides={properties.styleOverrides}
    label={properties.semanticLabel}
    testId={self.root['data-testid']}
  />
));

function Leaves({ days, variant, isRange, locale, style, testId = '' }: LeavesProps & { style: CalendarStyle }) {
  const { today, first, last, focused, chosen, events } = days;
  const language = resolveLanguage(locale);
  const looks = useDayLooks(style);
  const scroller = useRef<HTMLDivElement>(null);
  const leaves = useLeaves(scroller, leafOf(focused, variant, first));
  const { shown } = leaves;
  const ending = leafOf(last, variant, first);
  const leaf = leafAt(shown, variant, first);
  /** Where a leaf is entered; the heading is about its month. */
  const entryOf = (place: number) => {
    const { begin, end } = leafAt(place, variant, first);
    return begin <= focused && focused <= end ? focused : within(first, last, begin);
  };

  const turnTo = useEffectEvent((day: Day) => {
    const place = leafOf(day, variant, first);
    if (Math.abs(place - shown) === 1) leaves.turn(place - shown);
    else if (place !== shown) leaves.show(place);
  });
  // A leaf that is still on its way is drawn at once, which React can't do within an effect.
  useEffect(() => queueMicrotask(() => turnTo(focused)), [focused]);

  /** A day of another month doesn't turn the leaf. */
  const choose = (next: Chosen | undefined, day: Day) => next && days.choose(next, within(leaf.begin, leaf.end, day));
  const move = (event: KeyboardEvent, day: Day) => {
    const next = dayByKey(event, day);
    if (next === undefined) return;
    event.preventDefault();
    const reached = within(first, last, next);
    flushSync(() => {
      days.focus(reached);
      leaves.show(leafOf(reached, variant, first));
    });
    scroller.current?.querySelector<HTMLElement>(`:not([inert]) > tbody [data-day="${reached}"]`)?.focus();
  };
  const way = (by: number) => {
    const place = shown + by;
    return {
      label: writeDay(leafAt(place, variant, first).begin, variant === 'month' ? 'month' : 'medium', language),
      onTap: place < 0 || place > ending ? undefined : () => leaves.turn(by),
    };
  };
  return (
    <>
      <Head
        title={writeDay(entryOf(shown), 'month', language)}
        back={way(-1)}
        forth={way(1)}
        language={language}
        style={style}
        space={variant === 'month' ? style.headerMarginBottomMonth : style.headerMarginBottomTwoWeek}
        name={testId}
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the days inside are buttons */}
      <div
        ref={scroller}
        className={`${css.leaves} ${look({ height: style.rowHeight * weeks[variant], '--row': style.rowHeight })}`}
        {...leaves.handlers}
        onClick={({ target }) => onDay(target, (day) => choose(tapped(days.current(), day, isRange), day))}
        onKeyDown={(event) => onDay(event.target, (day) => move(event, day))}
        onContextMenu={(event) => {
          if (!isRange) return;
          // A long press begins another range.
          event.preventDefault();
          onDay(event.target, (day) => choose({ start: day }, day));
        }}
      >
        {[shown - 1, shown, shown + 1]
          .filter((place) => place >= 0 && place <= ending)
          .map((place) => (
            <Leaf
              key={place}
              place={place}
              isShown={place === shown}
              {...leafAt(place, variant, first)}
              weeks={weeks[variant]}
              entry={entryOf(place)}
              {...{ today, first, last, chosen, events, language, looks }}
              name={testId}
            />
          ))}
      </div>
    </>
  );
}

function onDay(target: EventTarget, tell: (day: Day) => void): void {
  const day = target instanceof Element && target.closest<HTMLElement>('[data-day]')?.dataset.day;
  if (day) tell(Number(day));
}
