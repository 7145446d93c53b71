import { cssClass } from '../../design/cssClass';
import { BadgeCategoryStyle } from '../../design/styles/badges';
import { useStyle } from '../../design/ThemeScope';
import { type ColorToken, color, fontSize, fontWeight } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, required, withAliases } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './badge.module.css';

const BadgeCategoryStyleOverrides = record('BadgeCategoryStyleOverrides', {
  fontColor: bound.oneOf(color)(),
  /** The radius of the corners, in pixels. */
  borderRadius: bound.real(),
  /** The space after the text, in pixels. */
  rightExternalPadding: bound.real(),
  /** The space before the icon, in pixels. */
  leftExternalPadding: bound.real(),
  /** The space above and below the content, in pixels. */
  verticalExternalPadding: bound.real(),
  /** Has no effect. */
  iconLeftPadding: bound.real(),
  /** The space between the icon and the text, in pixels. */
  iconRightPadding: bound.real(),
  /** Ignored if the `color` of the badge is "black": its icon is always white. */
  iconColor: bound.oneOf(color)(),
  /** The space between the icon and the edge of its circle, in pixels. */
  paddingIcon: bound.real(),
  fontSize: bound.oneOf(fontSize)(),
  disabledFontColor: bound.oneOf(color)(),
  /** The colour of the text during a tap. */
  pressedFontColor: bound.oneOf(color)(),
  fontWeight: bound.oneOf(fontWeight)(),
  /** Has no effect. Use the `icon` of the badge. */
  icon: bound.text(),
});

const BadgeCategoryDefinition = record('BadgeCategoryDefinition', {
  ...header,
  text: required(bound.text()),
  /** With "interactive", the badge looks grey while it is disabled. `onPressed` works with both types. */
  badgeType: bound.oneOf(oneOf(['static', 'interactive']))('static'),
  /** The colour of the circle behind the icon. Each colour has its own default icon. */
  color: bound.oneOf(oneOf(['black', 'green', 'error', 'orange', 'purple', 'yellow']))('black'),
  /** The name of the icon. Default: the icon that belongs to the colour. */
  icon: bound.text(),
  /**
   * With "disabled", the badge ignores taps. The name of the normal status is misspelled: write "dafaultStatus", not
   * "defaultStatus".
   */
  status: bound.oneOf(oneOf(['dafaultStatus', 'disabled']))('dafaultStatus'),
  /** The action that runs on a tap. A badge with an action has an underlined text. */
  onPressed: action(),
  styleOverrides: withAliases(nested(BadgeCategoryStyleOverrides)(), 'styleOverrides', 'stylesOverrides'),
});

/** A short text with an icon in a coloured circle. It can be pressed if it has an action. */
export const badgeCategory = component(BadgeCategoryDefinition, (properties, self) => {
  const { text, badgeType, color, icon, status, onPressed, styleOverrides: overrides } = properties;
  const style = useStyle(BadgeCategoryStyle, overrides);
  const badgeColors: BadgeColors = colors[color];
  const isDisabled = status === 'disabled';
  const backgroundColor =
    isDisabled && badgeType === 'interactive' ? style.defaultDisabledBackgroundColor : style.defaultBackgroundColor;
  const pillClass = cssClass({
    justifyContent: style.mainAxisAlignment,
    paddingBlock: style.verticalExternalPadding,
    paddingInlineStart: style.leftExternalPadding,
    paddingInlineEnd: style.rightExternalPadding,
    borderRadius: style.borderRadius,
    backgroundColor: badgeColors.surface ?? backgroundColor,
    color: isDisabled
      ? (overrides?.disabledFontColor ?? style.defaultDisabledFontColor)
      : (overrides?.fontColor ?? style.defaultFontColor),
    '--pressed-background': badgeColors.surface ?? style.defaultPressedBackgroundColor,
    '--pressed-color': overrides?.pressedFontColor ?? style.defaultPressedFontColor,
  });
  const circleClass = cssClass({
    padding: overrides?.paddingIcon ?? style.defaultPaddingIcon,
    marginInlineEnd: style.iconRightPadding,
    backgroundColor: badgeColors.circle,
  });
  const content = (
    <>
      <span className={`${css.circle} ${circleClass}`}>
        <Icon
          name={icon ?? badgeColors.icon}
          size="tiny"
          color={badgeColors.onCircle ?? overrides?.iconColor ?? style.defaulticonColor}
        />
      </span>
      <Text
        fontSize={overrides?.fontSize ?? style.defaultFontSize}
        fontWeight={style.fontWeight}
        color="inherit"
        decorations={onPressed && ['underline']}
        testId={self.partName('text')}
      >
        {text}
      </Text>
    </>
  );
  return (
    <div {...self.root} className={`${layout.wide} ${css.place}`}>
      {onPressed ? (
        <UnstyledButton
          className={`${css.pill} ${pillClass}`}
          onPress={onPressed}
          disabled={isDisabled}
          testId={self.partName('action')}
        >
          {content}
        </UnstyledButton>
      ) : (
        <div className={`${css.pill} ${pillClass}`}>{content}</div>
      )}
    </div>
  );
});

interface BadgeColors {
  readonly circle: ColorToken;
  readonly onCircle?: ColorToken;
  readonly surface?: ColorToken;
  readonly icon: string;
}

const colors = {
  black: { circle: 'qx-color-neutral-100', onCircle: 'qx-color-neutral-0', icon: 'tag' },
  green: { circle: 'qx-color-semantic-success-basis', icon: 'tag' },
  error: {
    circle: 'qx-color-semantic-error-basis',
    surface: 'qx-color-semantic-error-background',
    icon: 'alert_octagon',
  },
  orange: { circle: 'qx-color-brand-accent-warm-basis', icon: 'truck' },
  purple: { circle: 'qx-color-alternative-imagination', icon: 'gift' },
  yellow: { circle: 'qx-color-brand-primary-basis', icon: 'zap' },
} as const;
