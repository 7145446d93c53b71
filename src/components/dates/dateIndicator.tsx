import { look } from '../../design/look';
import { DateIndicatorItemStyle } from '../../design/styles/dates';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { NodeList } from '../../engine/nodes/NodeView';
import { PressArea } from '../buttons/Pressable';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './dateIndicator.module.css';
import {
  DateIndicatorDefinition,
  DateIndicatorItemDefinition,
  DateIndicatorItemLegacyProperties,
  DateIndicatorLegacyProperties,
} from './definitions';

/** A row of days, such as those of a week. More than fit scroll sideways. */
export const dateIndicator = component(
  DateIndicatorDefinition,
  ({ children, semanticLabel }, self) => (
    <div
      {...self.root}
      className={`${layout.wide} ${css.row}`}
      {...(semanticLabel && { role: 'group', 'aria-label': semanticLabel })}
    >
      <NodeList nodes={children} />
    </div>
  ),
  { older: { record: DateIndicatorLegacyProperties, rules: { children: { from: 'dates', wins: true } } } },
);

/** One day of the row. The page says which one is highlighted. */
export const dateIndicatorItem = component(
  DateIndicatorItemDefinition,
  ({ weekDay, day, dateItemHighlight, onTap, semanticLabel, styleOverrides: own }, self) => {
    const style = useStyle(DateIndicatorItemStyle);
    const isHighlighted = dateItemHighlight === 'on';
    const chip = look({
      width: style.minWidth + 2 * style.outerSpacing,
      gap: style.innerSpacing,
      padding: `${style.outerSpacing + style.innerSpacing}px ${style.innerSpacing}px ${style.outerSpacing}px`,
      borderRadius: style.cornerRadius,
      backgroundColor: isHighlighted
        ? (own?.highlightColor ?? style.backgroundColorHighlighted)
        : style.backgroundColorNormal,
    });
    const letters = {
      align: 'center',
      color: own?.fontColor ?? style.fontColor,
      fontSize: style.fontSize,
      fontWeight: isHighlighted ? style.fontWeightHighlighted : style.fontWeightNormal,
    } as const;
    return (
      <PressArea
        className={`${css.day} ${chip}`}
        onPress={onTap && (() => onTap())}
        label={semanticLabel}
        current={isHighlighted}
        testId={self.root['data-testid']}
        buttonTestId={self.part('ink_well')}
      >
        <Text {...letters} testId={self.part('week_day')}>
          {weekDay}
        </Text>
        <Text {...letters} testId={self.part('day')}>
          {String(day)}
        </Text>
      </PressArea>
    );
  },
  {
    older: {
      record: DateIndicatorItemLegacyProperties,
      rules: { dateItemHighlight: { first: [['hasItems', 'on']] } },
    },
  },
);
