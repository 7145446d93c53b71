/*
 * Draws one day of a calendar's selection as text, with two buttons that move it a day back or
 * forth. The field keeps no day of its own: it reads the selection from the `CalendarState` and
 * hands each change back through `choose`. Each button works out its target while drawing, for its
 * label, and once more when tapped.
 */
import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { toTextScaledLength } from '../../design/fontScale';
import { DateInputStyle } from '../../design/styles/dates';
import { InputTextStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { tokenValues } from '../../design/tokenValues';
import { partName } from '../../engine/nodes/partName';
import { ariaRoleIfLabeled } from '../ariaRole';
import { IconButton } from '../buttons/IconButton';
import { Text } from '../text/Text';
import { type ChosenDays, moveChosenDayWithinLimits } from './chosenDays';
import css from './DateInput.module.css';
import { formatDay } from './formatDay';
import type { CalendarState } from './useCalendarState';

interface DateInputProps {
  /**
   * Supplies the selection and also the limits within which the buttons can move it.
   */
  readonly days: CalendarState;
  /** Which selected day the field shows: a single day, or the start or end of a range. */
  readonly which: keyof ChosenDays;
  /**
   * Must be a well-formed language tag, because `Intl.DisplayNames` throws a RangeError for
   * others.
   */
  readonly language: string;
  readonly testId: string | undefined;
}

/** Shows a selected day, with two small buttons that change it to the previous or next day. */
export function DateInput({ days, which, language, testId }: DateInputProps): ReactNode {
  const style = useStyle(DateInputStyle);
  const field = useStyle(InputTextStyle);
  const day = days.chosen[which];
  // The word for "day" in the given language, such as "día" for "es". It names the whole field,
  // and also a button that has no day to lead to.
  const word = new Intl.DisplayNames(language, { type: 'dateTimeField' }).of('day');
  const box = cssClass({
    minHeight: field.boxSizeLarge,
    paddingInlineStart: style.contentPadding,
    paddingInlineEnd: `calc(${style.contentPadding} + ${style.rightPadding})`,
    border: `${field.borderWidth} solid ${field.enabledBorderColor}`,
    borderRadius: field.borderRadius,
    background: field.backgroundColor,
  });
  const step = (by: 1 | -1) => {
    // Undefined if the move gives no day for `which`. The button then gets no `onTap`.
    const there = moveChosenDayWithinLimits(days.chosen, which, by, days)?.[which];
    const go = () => {
      // Starts from the selection at the time of the tap, because `there` dates from the last
      // drawing.
      const next = moveChosenDayWithinLimits(days.current(), which, by, days);
      // If the new selection has no day under `which`, `choose` gets the focused day instead.
      if (next) days.choose(next, next[which] ?? days.focused);
    };
    return {
      label: there === undefined ? word : formatDay(there, 'full', language),
      onTap: there === undefined ? undefined : go,
      styleOverrides: { iconSize: tokenValues.space[style.iconSize] },
    };
  };
  // Width and height share one value, so the boxes around both buttons are square.
  const side = cssClass({
    width: toTextScaledLength(style.iconButtonBoxSize),
    height: toTextScaledLength(style.iconButtonBoxSize),
  });
  return (
    <div className={`${css.box} ${box}`} data-testid={testId} {...ariaRoleIfLabeled(word)}>
      {/* Read out when it changes */}
      <output className={css.value}>
        <Text
          maxLines={1}
          color={field.defaultTextColor}
          fontFamily={field.defaultTextFontFamily}
          fontSize={field.defaultTextFontSize}
        >
          {day === undefined ? '' : formatDay(day, which === 'day' ? 'medium' : 'short', language)}
        </Text>
      </output>
      <div className={`${css.back} ${side}`}>
        <IconButton
          {...step(-1)}
          icon={{ name: style.decrementIconName, family: style.decrementIconFontFamily }}
          variant="inherit"
          size="small"
          testId={partName(testId, 'previous_date_button')}
        />
      </div>
      <div className={`${css.forth} ${side}`}>
        <IconButton
          {...step(1)}
          icon={{ name: style.incrementIconName, family: style.incrementIconFontFamily }}
          variant="inherit"
          size="small"
          testId={partName(testId, 'next_date_button')}
        />
      </div>
    </div>
  );
}
