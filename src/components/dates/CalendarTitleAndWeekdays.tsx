import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import type { CalendarStyle } from '../../design/styles/dates';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import type { SpaceToken } from '../../design/tokens';
import { partName } from '../../engine/nodes/partName';
import { IconButton } from '../buttons/IconButton';
import { Text } from '../text/Text';
import css from './Calendar.module.css';
import { formatDayAsCapitalizedTitle } from './formatDayAsCapitalizedTitle';

interface NeighborPeriod {
  /**
   * The button's label for screen readers: the month that the button leads to or, in a two-week calendar, the first day
   * of the two weeks that it leads to.
   */
  readonly label: string;
  readonly onTap: (() => void) | undefined;
}

interface Props {
  readonly title: string;
  readonly previous: NeighborPeriod;
  readonly next: NeighborPeriod;
  readonly language: string;
  readonly style: CalendarStyle;
  readonly space: SpaceToken;
  readonly name: string;
}

/**
 * The head of a calendar: the title with a button on each side (previous and next month), and a row with the names of
 * the weekdays.
 */
export function CalendarTitleAndWeekdays({ title, previous, next, language, style, space, name }: Props): ReactNode {
  // Some languages have no short names for weekdays. In these languages, only the first letters are shown.
  const isLong = anyWeek.some((day) => formatDayAsCapitalizedTitle(day, 'weekday', language).length > 5);
  return (
    <>
      <div className={`${css.head} ${cssClass({ marginBottom: space })}`}>
        <IconButton
          {...previous}
          icon={{ name: 'chevron_left' }}
          variant="inherit"
          size="small"
          testId={partName(name, 'previous_month_button')}
        />
        <div
          className={`${css.month} ${cssClass({ width: style.headerWidth })}`}
          aria-live="polite"
          data-testid={partName(name, 'header_title')}
        >
          <Text {...textStyleOfPart(style, 'headerTitle')} maxLines={1} align="center">
            {title}
          </Text>
        </div>
        <IconButton
          {...next}
          icon={{ name: 'chevron_right' }}
          variant="inherit"
          size="small"
          testId={partName(name, 'next_month_button')}
        />
      </div>
      {/* Hidden from screen readers, because the label of each day contains the weekday */}
      <div className={`${css.weekdays} ${cssClass({ height: style.daysOfWeekHeight })}`} aria-hidden="true">
        {anyWeek.map((day) => (
          <Text
            key={day}
            {...textStyleOfPart(style, 'daysOfWeek')}
            maxLines={1}
            align="center"
            testId={partName(name, 'dayOfWeek')}
          >
            {formatDayAsCapitalizedTitle(day, isLong ? 'initial' : 'weekday', language)}
          </Text>
        ))}
      </div>
    </>
  );
}

/** The days of an arbitrary week from Sunday to Saturday, counted from 1 January 1970. */
const anyWeek = [3, 4, 5, 6, 7, 8, 9];
