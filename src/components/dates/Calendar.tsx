import { type KeyboardEvent, type MouseEvent, type ReactNode, useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { flushSync } from 'react-dom';
import { cssClass } from '../../design/cssClass';
import { CalendarStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeList } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { normalizeTagOrUseDocumentLanguage } from '../../platform/normalizeTagOrUseDocumentLanguage';
import { copyWith } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import layout from '../layout/layout.module.css';
import css from './Calendar.module.css';
import { CalendarPeriod } from './CalendarPeriod';
import { CalendarTitleAndWeekdays } from './CalendarTitleAndWeekdays';
import { type ChosenDays, getDaysAfterTapIfChanged } from './chosenDays';
import { clampDay, type DaysSince1970 } from './day';
import { CalendarDefinition } from './definitions';
import { findDayFocusedByKey } from './findDayFocusedByKey';
import { formatDayAsCapitalizedTitle } from './formatDayAsCapitalizedTitle';
import { type CalendarVariant, createPeriods, type Period, type Periods, weeksShown } from './periods';
import { type CalendarState, useCalendarState } from './useCalendarState';
import { useDayAndMarkerClasses } from './useDayClasses';
import { usePeriodNavigation } from './usePeriodNavigation';

interface CalendarProps extends PeriodsProps {
  /** Nodes that explain the colours of the days. */
  readonly legend: readonly NodeDefinition[];
  readonly styleOverrides?: Partial<CalendarStyle> | undefined;
  readonly label?: string | undefined;
}

interface PeriodsProps {
  readonly calendarState: CalendarState;
  readonly variant: CalendarVariant;
  readonly isRange: boolean;
  /** The language that the document asks for, such as "es-CO". */
  readonly locale?: string | undefined;
  /** The prefix for the test ids of the inner parts. The inner parts have test ids even if this prefix is missing. */
  readonly testId?: string | undefined;
}

/** A calendar that shows a month or two weeks at a time. */
export function Calendar({ legend, styleOverrides, label, ...props }: CalendarProps): ReactNode {
  const { calendarState, variant, testId } = props;
  const theme = useStyle(CalendarStyle);
  const style = useMemo(() => copyWith(theme, styleOverrides), [theme, styleOverrides]);
  const firstShownDay = createPeriods[variant](calendarState.first).at(0).begin;
  return (
    <div className={`${layout.wide} ${css.calendar}`} data-testid={testId} {...ariaAttributes(label)}>
      <div className={`${css.days} ${cssClass({ maxWidth: style.width, marginBottom: style.marginBottom })}`}>
        {/* Each period has a scroll position, counted from the first day. A new key resets the position if the first day changes. */}
        <CalendarPeriods key={`${variant} ${firstShownDay}`} {...props} style={style} />
      </div>
      {legend.length > 0 && (
        <div className={css.legend}>
          <NodeList nodes={legend} />
        </div>
      )}
    </div>
  );
}

const parameterNames = { day: 'selectedDay', start: 'startRange', end: 'endRange' };

/** A calendar in which shoppers select a day, or the first and the last day of a range. */
export const calendar = component(CalendarDefinition, (properties, self) => (
  <Calendar
    calendarState={useCalendarState(self, properties, parameterNames)}
    variant={properties.variant}
    isRange={properties.rangeEnabled}
    locale={properties.locale}
    legend={properties.legendEnabled ? properties.legendList : []}
    styleOverrides={properties.styleOverrides}
    label={properties.semanticLabel}
    testId={self.root['data-testid']}
  />
));

function CalendarPeriods({
  calendarState,
  variant,
  isRange,
  locale,
  style,
  testId = '',
}: PeriodsProps & { style: CalendarStyle }) {
  const { today, first, last, focused, chosen, events } = calendarState;
  const language = normalizeTagOrUseDocumentLanguage(locale);
  const classes = useDayAndMarkerClasses(style);
  const scroller = useRef<HTMLDivElement>(null);
  const periods = createPeriods[variant](first);
  const navigation = usePeriodNavigation(scroller, periods.indexOf(focused));
  useScrollToDay(navigation, periods, focused);
  const { shownIndex } = navigation;
  const lastIndex = periods.indexOf(last);
  /**
   * Returns the day that gets the focus when the Tab key reaches the period with this index. A period is a month or two
   * weeks.
   */
  const findFocusableDay = (index: number) => {
    const { begin, end } = periods.at(index);
    return begin <= focused && focused <= end ? focused : clampDay(first, last, begin);
  };
  const focusDay = (day: DaysSince1970) => {
    // Draw now, because the day's button must exist before it can get the focus.
    flushSync(() => {
      calendarState.focus(day);
      navigation.showAtOnce(periods.indexOf(day));
    });
    scroller.current?.querySelector<HTMLElement>(`:not([inert]) > tbody [data-day="${day}"]`)?.focus();
  };
  const neighborPeriod = (offset: 1 | -1) => {
    const index = shownIndex + offset;
    const exists = index >= 0 && index <= lastIndex;
    return {
      label: formatDayAsCapitalizedTitle(periods.at(index).begin, variant === 'month' ? 'month' : 'medium', language),
      onTap: exists ? () => navigation.scrollBy(offset) : undefined,
    };
  };
  return (
    <>
      <CalendarTitleAndWeekdays
        title={formatDayAsCapitalizedTitle(findFocusableDay(shownIndex), 'month', language)}
        previous={neighborPeriod(-1)}
        next={neighborPeriod(1)}
        language={language}
        style={style}
        space={variant === 'month' ? style.headerMarginBottomMonth : style.headerMarginBottomTwoWeek}
        name={testId}
      />
      <div
        ref={scroller}
        className={`${css.leaves} ${cssClass({ height: style.rowHeight * weeksShown[variant], '--row': style.rowHeight })}`}
        {...navigation.handlers}
        {...createDayHandlers({ calendarState, shownPeriod: periods.at(shownIndex), isRange, focusDay })}
      >
        {[shownIndex - 1, shownIndex, shownIndex + 1]
          .filter((index) => index >= 0 && index <= lastIndex)
          .map((index) => (
            <CalendarPeriod
              key={index}
              index={index}
              isShown={index === shownIndex}
              {...periods.at(index)}
              weeks={weeksShown[variant]}
              focusableDay={findFocusableDay(index)}
              {...{ today, first, last, chosen, events, language, classes }}
              name={testId}
            />
          ))}
      </div>
    </>
  );
}

/** Scrolls to the period that contains `day`, whenever `day` changes. */
function useScrollToDay(
  navigation: ReturnType<typeof usePeriodNavigation>,
  periods: Periods,
  day: DaysSince1970,
): void {
  const scrollToPeriodOf = useEffectEvent((nextDay: DaysSince1970) => {
    const nextIndex = periods.indexOf(nextDay);
    const offset = nextIndex - navigation.shownIndex;
    if (offset === 0) return;
    if (Math.abs(offset) === 1) navigation.scrollBy(offset);
    else navigation.showAtOnce(nextIndex);
  });
  useEffect(() => {
    // `scrollToPeriodOf` can call `flushSync`, which React doesn't allow within an effect. So it runs in a microtask,
    // right after the effect.
    queueMicrotask(() => scrollToPeriodOf(day));
  }, [day]);
}

interface DayHandlerOptions extends Pick<PeriodsProps, 'calendarState' | 'isRange'> {
  readonly shownPeriod: Period;
  readonly focusDay: (day: DaysSince1970) => void;
}

/** Returns event handlers for the element around the days. They select days, and move the focus from day to day. */
function createDayHandlers({ calendarState, shownPeriod, isRange, focusDay }: DayHandlerOptions) {
  const select = (days: ChosenDays, tappedDay: DaysSince1970) => {
    // A month also shows some days of the previous and the next month. Selecting such a day doesn't scroll to its
    // month.
    calendarState.choose(days, clampDay(shownPeriod.begin, shownPeriod.end, tappedDay));
  };
  return {
    onClick({ target }: MouseEvent) {
      const day = findDayAt(target);
      if (day === undefined) return;
      const days = getDaysAfterTapIfChanged(calendarState.current(), day, isRange);
      if (days) select(days, day);
    },
    onKeyDown(event: KeyboardEvent) {
      const day = findDayAt(event.target);
      const nextDay = day === undefined ? undefined : findDayFocusedByKey(event, day);
      if (nextDay === undefined) return;
      event.preventDefault();
      focusDay(clampDay(calendarState.first, calendarState.last, nextDay));
    },
    /** A long press starts a new range. */
    onContextMenu(event: MouseEvent) {
      if (!isRange) return;
      event.preventDefault();
      const day = findDayAt(event.target);
      if (day !== undefined) select({ start: day }, day);
    },
  };
}

/** Returns the day whose button contains the element. */
function findDayAt(target: EventTarget): DaysSince1970 | undefined {
  const day = target instanceof Element && target.closest<HTMLElement>('[data-day]')?.dataset.day;
  return day ? Number(day) : undefined;
}
