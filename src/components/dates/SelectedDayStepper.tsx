/*
 * Draws one selected day as a bordered field with a step back and a step forth. It keeps no state:
 * the selection, its limits and the change all go through `calendarState`. `moveChosenDay` decides
 * whether a step is possible, once while drawing, to label and enable each button, and again on
 * the tap. With no day selected, the field is empty and neither button has a tap handler.
 */
import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { toTextScaledLength } from '../../design/fontScale';
import { DateInputStyle } from '../../design/styles/dates';
import { InputTextStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { tokenValues } from '../../design/tokenValues';
import { partName } from '../../engine/nodes/partName';
import { ariaAttributes } from '../ariaRole';
import { IconButton } from '../buttons/IconButton';
import { Text } from '../text/Text';
import { type ChosenDays, moveChosenDay } from './chosenDays';
import { formatDayAsCapitalizedTitle } from './formatDayAsCapitalizedTitle';
import css from './SelectedDayStepper.module.css';
import type { CalendarState } from './useCalendarState';

interface SelectedDayStepperProps {
  readonly calendarState: CalendarState;
  /** Which selected day the field shows: a single day, or the start or end of a range. */
  readonly which: keyof ChosenDays;
  readonly language: string;
  readonly testId: string | undefined;
}

/** Shows a selected day, with two small buttons that change it to the previous or next day. */
export function SelectedDayStepper({ calendarState, which, language, testId }: SelectedDayStepperProps): ReactNode {
  const style = useStyle(DateInputStyle);
  const field = useStyle(InputTextStyle);
  const day = calendarState.chosen[which];
  // The word for "day" in the given language. It names the whole field, and also a button that has
  // no day to move to.
  const dayLabel = new Intl.DisplayNames(language, { type: 'dateTimeField' }).of('day');
  const boxClass = cssClass({
    minHeight: field.boxSizeLarge,
    paddingInlineStart: style.contentPadding,
    paddingInlineEnd: `calc(${style.contentPadding} + ${style.rightPadding})`,
    border: `${field.borderWidth} solid ${field.enabledBorderColor}`,
    borderRadius: field.borderRadius,
    background: field.backgroundColor,
  });
  // Builds the props that depend on the direction, so that both buttons follow the same rules for
  // label, limits and tap.
  const neighborButtonProps = (by: 1 | -1) => {
    // `calendarState` also serves as the limits. With the range 3 to 4 selected, moving the start
    // by 1 gives 4. Moving it again gives undefined, because the start would pass the end.
    const neighborDay = moveChosenDay(calendarState.chosen, which, by, calendarState)?.[which];
    const selectNeighbor = () => {
      // The move starts from `current()` at the time of the tap, not from the selection that this
      // function captured while drawing. The limits are checked again too, so the tap can still
      // end without a change.
      const next = moveChosenDay(calendarState.current(), which, by, calendarState);
      // A successful move always sets `next[which]`. The fallback is there because the fields of
      // `ChosenDays` are optional.
      if (next) calendarState.choose(next, next[which] ?? calendarState.focused);
    };
    // The label is the full date that a tap would select, so the two buttons sound different to
    // screen readers as long as both can move.
    return {
      label: neighborDay === undefined ? dayLabel : formatDayAsCapitalizedTitle(neighborDay, 'full', language),
      onTap: neighborDay === undefined ? undefined : selectNeighbor,
      styleOverrides: { iconSize: tokenValues.space[style.iconSize] },
    };
  };
  // Both sides of the box grow with the text size, so the button areas stay square.
  const sideClass = cssClass({
    width: toTextScaledLength(style.iconButtonBoxSize),
    height: toTextScaledLength(style.iconButtonBoxSize),
  });
  return (
    <div className={`${css.box} ${boxClass}`} data-testid={testId} {...ariaAttributes(dayLabel)}>
      {/* An `<output>`, so that screen readers announce the new day. */}
      <output className={css.value}>
        <Text
          maxLines={1}
          color={field.defaultTextColor}
          fontFamily={field.defaultTextFontFamily}
          fontSize={field.defaultTextFontSize}
        >
          {day === undefined ? '' : formatDayAsCapitalizedTitle(day, which === 'day' ? 'medium' : 'short', language)}
        </Text>
      </output>
      <div className={`${css.back} ${sideClass}`}>
        <IconButton
          {...neighborButtonProps(-1)}
          icon={{ name: style.decrementIconName, family: style.decrementIconFontFamily }}
          variant="inherit"
          size="small"
          testId={partName(testId, 'previous_date_button')}
        />
      </div>
      <div className={`${css.forth} ${sideClass}`}>
        <IconButton
          {...neighborButtonProps(1)}
          icon={{ name: style.incrementIconName, family: style.incrementIconFontFamily }}
          variant="inherit"
          size="small"
          testId={partName(testId, 'next_date_button')}
        />
      </div>
    </div>
  );
}
