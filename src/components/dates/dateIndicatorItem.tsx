import { cssClass } from '../../design/cssClass';
import { onOff } from '../../design/enumerations';
import { DateIndicatorItemStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { boolean, integer, required, requiredOrNull, text, withAliases } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import { Text } from '../text/Text';
import css from './dateIndicator.module.css';

const DateIndicatorItemStyleOverrides = record('DateIndicatorItemStyleOverrides', {
  /** The background colour if `dateItemHighlight` is "on". */
  highlightColor: bound.oneOf(color)(),
  fontColor: bound.oneOf(color)(),
});

const DateIndicatorItemDefinition = record('DateIndicatorItemDefinition', {
  ...header,
  /** The short name of the weekday, such as "Mon". */
  weekDay: withAliases(requiredOrNull(bound.text()), 'weekDay', 'weekDayShort'),
  /** The day of the month. */
  day: required(bound.integer()),
  /** "on" highlights the day. A tap doesn't change the highlight: the response to `onTap` must do that. */
  dateItemHighlight: bound.oneOf(onOff)('off'),
  /** The action that runs on a tap. */
  onTap: action(),
  /** The text for screen readers. Default: the weekday and the day. */
  semanticLabel: bound.text(),
  styleOverrides: nested(DateIndicatorItemStyleOverrides)(),
});

const DateIndicatorItemLegacyProperties = record('DateIndicatorItemLegacyProperties', {
  day: integer(),
  hasItems: boolean(),
  onTap: action(),
  indicator: boolean(),
  semanticLabel: text(),
});

/** A day in a `dateIndicator`. The document decides which day is highlighted, not a tap. */
export const dateIndicatorItem = component(
  DateIndicatorItemDefinition,
  ({ weekDay, day, dateItemHighlight, onTap, semanticLabel, styleOverrides: overrides }, self) => {
    const style = useStyle(DateIndicatorItemStyle, overrides);
    const isHighlighted = dateItemHighlight === 'on';
    const chipClass = cssClass({
      width: style.minWidth + 2 * style.outerSpacing,
      gap: style.innerSpacing,
      padding: `${style.outerSpacing + style.innerSpacing}px ${style.innerSpacing}px ${style.outerSpacing}px`,
      borderRadius: style.cornerRadius,
      backgroundColor: isHighlighted
        ? (overrides?.highlightColor ?? style.backgroundColorHighlighted)
        : style.backgroundColorNormal,
    });
    const textProps = {
      align: 'center',
      color: style.fontColor,
      fontSize: style.fontSize,
      fontWeight: isHighlighted ? style.fontWeightHighlighted : style.fontWeightNormal,
    } as const;
    return (
      <PressArea
        className={`${css.day} ${chipClass}`}
        onPress={onTap}
        label={semanticLabel}
        current={isHighlighted}
        testId={self.root['data-testid']}
        buttonTestId={self.partName('ink_well')}
      >
        <Text {...textProps} testId={self.partName('week_day')}>
          {weekDay}
        </Text>
        <Text {...textProps} testId={self.partName('day')}>
          {String(day)}
        </Text>
      </PressArea>
    );
  },
  {
    older: {
      record: DateIndicatorItemLegacyProperties,
      rules: { dateItemHighlight: { valueByKey: [['hasItems', 'on']] } },
    },
  },
);
