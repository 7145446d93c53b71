import { cssClass } from '../../design/cssClass';
import { iconFontFamily, size } from '../../design/enumerations';
import { TextButtonStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf, required } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import { appearanceClasses } from './buttonAppearance';
import css from './textButton.module.css';
import { UnstyledButton } from './UnstyledButton';

const TextButtonStyleOverrides = record('TextButtonStyleOverrides', {
  defaultLabelColor: bound.oneOf(color)(),
  /** The colour of the label during a tap. */
  pressedLabelColor: bound.oneOf(color)(),
  disabledLabelColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  /** In pixels. */
  fontSize: bound.real(),
  lineHeight: bound.real(),
  /** The space between the icon and the label in pixels, if the icon comes first. */
  iconRightSpacing: bound.real(),
  /** The space between the label and the icon in pixels, if the label comes first. */
  iconLeftSpacing: bound.real(),
  /** In pixels. */
  iconSize: bound.real(),
  /** The name of the icon. */
  iconName: bound.text(),
  /** The icon font that contains the icon. */
  iconFontFamily: bound.oneOf(iconFontFamily)(),
});

const TextButtonDefinition = record('TextButtonDefinition', {
  ...header,
  label: required(bound.text()),
  /** Whether the icon comes before ("leading") or after the label ("trailing"). */
  iconPosition: bound.oneOf(oneOf(['trailing', 'leading']))('trailing'),
  size: bound.oneOf(size)('medium'),
  /** The action that runs on a tap. A button without an action is disabled. */
  onPressed: action(),
  /** The text for screen readers. Default: the label. */
  semanticLabel: bound.text(),
  styleOverrides: nested(TextButtonStyleOverrides)(),
});

/** A button with a label and an icon, without a background or border. */
export const textButton = component(
  TextButtonDefinition,
  (properties, self) => {
    const { label, onPressed, iconPosition, size, semanticLabel, styleOverrides: overrides } = properties;
    const style = useStyle(TextButtonStyle, overrides);
    const leading = iconPosition === 'leading';
    const gap = leading ? style.iconRightSpacing : style.iconLeftSpacing;
    const color = onPressed ? style.defaultLabelColor : style.disabledLabelColor;
    return (
      <UnstyledButton
        className={`${css.button} ${leading ? css.leading : ''} ${cssClass({ gap })} ${appearanceClasses({ text: color }, { text: style.pressedLabelColor })}`}
        onPress={onPressed}
        label={semanticLabel}
        testId={self.root['data-testid']}
      >
        <Text
          color="inherit"
          fontSize={style[fontSizes[size]]}
          fontWeight="qx-font-weight-medium"
          lineHeight={size === 'small' ? style.lineHeightSmall : style.lineHeightLarge}
          styleOverrides={overrides}
          testId={self.partName('label')}
        >
          {label}
        </Text>
        <Icon
          name={style.iconName}
          family={style.iconFontFamily}
          size={overrides?.iconSize ?? 'medium'}
          color={onPressed ? style.iconColor : 'qx-color-interface-label-disabled'}
        />
      </UnstyledButton>
    );
  },
  { padding: 'no' },
);

const fontSizes = { small: 'fontSizeSmall', medium: 'fontSizeMedium', large: 'fontSizeLarge' } as const;
