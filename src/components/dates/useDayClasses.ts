import { useMemo } from 'react';
import { cssClass } from '../../design/cssClass';
import { CalendarDayCellStyle, type CalendarStyle, EventMarkerStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { cssVar, type FontSizeToken } from '../../design/tokens';

const dayStates = ['defaultState', 'secondary', 'selected', 'current', 'state1', 'state2'] as const;
export type DayState = (typeof dayStates)[number];

const markerStates = ['state1', 'state2', 'selected'] as const;
export type MarkerState = (typeof markerStates)[number];

/**
 * The CSS classes of days and of the dots that mark events. They are created once for a calendar, because it draws more
 * than a hundred days.
 */
export interface DayClasses {
  readonly days: Readonly<Record<DayState, string>>;
  readonly markers: Readonly<Record<MarkerState, string>>;
}

export function useDayAndMarkerClasses(calendar: CalendarStyle): DayClasses {
  const day = useStyle(CalendarDayCellStyle);
  const marker = useStyle(EventMarkerStyle);
  return useMemo(
    () => ({
      days: createRecord(dayStates, (state) => dayClass(state, day, calendar)),
      markers: createRecord(markerStates, (state) =>
        eventMarkerClass(state, marker, calendar[`${state}EventMarkerStyleOverrides`]),
      ),
    }),
    [calendar, day, marker],
  );
}

function dayClass(state: DayState, style: CalendarDayCellStyle, calendar: CalendarStyle): string {
  const overrides = calendar[`${state}DayCellStyleOverrides`];
  return cssClass({
    width: overrides.width ?? style.width,
    height: overrides.height ?? style.height,
    padding: `${style.paddingTop} ${style.paddingRight} ${style.paddingBottom} ${style.paddingLeft}`,
    fontFamily: overrides.labelFontFamily ?? style.labelFontFamily,
    ...limitedFontSize(overrides.labelFontSize ?? style.labelFontSize),
    fontWeight: overrides.labelFontWeight ?? style.labelFontWeight,
    lineHeight: overrides.labelLineHeight ?? style.labelLineHeight,
    color: overrides.labelColor ?? style[`${state}LabelColor`],
    backgroundColor: overrides.backgroundColor ?? style[`${state}BackgroundColor`],
  });
}

/**
 * Returns the font size for a day in the calendar. Each day has a box of a fixed size, so its text grows with the
 * shopper's font size only up to 150 %, or less in a narrow calendar. 1rem is the shopper's font size: normally 16
 * pixels, and 24 pixels at 150 %.
 */
function limitedFontSize(fontSize: FontSizeToken) {
  // The largest root font size at which the text fits, divided by the current root font size. `tan(atan2(a, b))`
  // calculates a / b, because older browsers can't divide two lengths in `calc()`. This only works with registered CSS
  // variables: `roomForLetters.module.css` registers these two.
  const largestScale = 'tan(atan2(var(--largest), var(--rem)))';
  return {
    '--largest': 'min(24px, 10cqi)',
    '--rem': '1rem',
    fontSize: `calc(${cssVar(fontSize)} * min(1, ${largestScale}))`,
  };
}

/** Returns the CSS class of the dot that marks a day with an event. */
export function eventMarkerClass(
  state: MarkerState,
  style: EventMarkerStyle,
  overrides: Partial<CalendarStyle['state1EventMarkerStyleOverrides']> = {},
): string {
  return cssClass({
    width: overrides.width ?? style.width,
    height: overrides.height ?? style.height,
    margin: style.padding,
    borderRadius: style.cornerRadius,
    backgroundColor: overrides.color ?? style[`${state}Color`],
  });
}

function createRecord<N extends string>(
  names: readonly N[],
  createValue: (name: N) => string,
): Readonly<Record<N, string>> {
  return Object.fromEntries(names.map((name) => [name, createValue(name)])) as Record<N, string>;
}
