/*
 * Draws a button made of a label and an icon, either from code or from a page document. For a
 * document, the node's `key` is dropped, the test id comes from the root element, and the other
 * properties go to `TextButton` unchanged. Most looks come from the overrides first and the theme
 * second. Whether `onPressed` is given decides both the colours and whether `Pressable` takes a
 * press.
 */
import type { iconFontFamily, size } from '../../design/enumerations';
import { look } from '../../design/look';
import { TextButtonStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import type { Self } from '../../engine/nodes/component';
import { partName } from '../../engine/nodes/partName';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import type { TextButtonDefinition } from './definitions';
import { faces } from './faces';
import { Pressable } from './Pressable';
import css from './TextButton.module.css';

/** The names are those of the "textButton" component in page documents. */
export interface TextButtonProps {
  readonly label: string;
  /** Without it the button is disabled. */
  readonly onPressed?: (() => void) | undefined;
  /** "trailing" when not given. */
  readonly iconPosition?: 'trailing' | 'leading' | undefined;
  /** "medium" when not given. */
  readonly size?: (typeof size.names)[number] | undefined;
  /**
   * Becomes the `aria-label` of the button, so screen readers say it in place of `label`.
   */
  readonly semanticLabel?: string | undefined;
  readonly styleOverrides?: Overrides | undefined;
  readonly testId?: string | undefined;
}

/**
 * A field that is left out falls back to the theme, or to "medium" for `iconSize`. Zero counts as
 * a value, so a spacing of 0 removes the gap.
 */
interface Overrides {
  readonly defaultLabelColor?: ColorToken | undefined;
  readonly pressedLabelColor?: ColorToken | undefined;
  readonly disabledLabelColor?: ColorToken | undefined;
  /**
   * Applies only while the button has `onPressed`: the icon of a disabled button has a fixed
   * colour.
   */
  readonly iconColor?: ColorToken | undefined;
  readonly fontSize?: number | undefined;
  readonly lineHeight?: number | undefined;
  /** Between an icon and the label after it. */
  readonly iconRightSpacing?: number | undefined;
  /** Between the label and an icon after it. */
  readonly iconLeftSpacing?: number | undefined;
  readonly iconSize?: number | undefined;
  readonly iconName?: string | undefined;
  readonly iconFontFamily?: (typeof iconFontFamily.names)[number] | undefined;
}

/** A label with an icon, without box or border. */
export function TextButton(props: TextButtonProps) {
  const { label, onPressed, iconPosition = 'trailing', size = 'medium', testId, styleOverrides: own = {} } = props;
  const style = useStyle(TextButtonStyle);
  const leading = iconPosition === 'leading';
  // The spacings are named from the icon's side: a leading icon has the label on its right. With
  // `iconRightSpacing` 4 and `iconLeftSpacing` 8, a leading icon gets a gap of 4 and a trailing
  // one a gap of 8.
  const gap = leading
    ? (own.iconRightSpacing ?? style.iconRightSpacing)
    : (own.iconLeftSpacing ?? style.iconLeftSpacing);
  // Set on the button, from which the label inherits it, so that the label follows the pressed
  // colour too. The icon gets its colour separately.
  const color = onPressed
    ? (own.defaultLabelColor ?? style.defaultLabelColor)
    : (own.disabledLabelColor ?? style.disabledLabelColor);
  const pressed = own.pressedLabelColor ?? style.pressedLabelColor;
  return (
    <Pressable
      className={`${css.button} ${leading ? css.leading : ''} ${look({ gap })} ${faces({ text: color }, { text: pressed })}`}
      onPress={onPressed}
      label={props.semanticLabel}
      testId={testId}
    >
      <Text
        color="inherit"
        fontSize={style[fontSizes[size]]}
        fontWeight="qx-font-weight-medium"
        lineHeight={size === 'small' ? style.lineHeightSmall : style.lineHeightLarge}
        styleOverrides={own}
        testId={partName(testId, 'label')}
      >
        {label}
      </Text>
      <Icon
        name={own.iconName ?? style.iconName}
        family={own.iconFontFamily ?? style.iconFontFamily}
        size={own.iconSize ?? 'medium'}
        color={onPressed ? (own.iconColor ?? style.iconColor) : 'qx-color-interface-label-disabled'}
      />
    </Pressable>
  );
}

/** A text button of a page document. */
export function drawTextButton({ key, ...properties }: Settled<Of<typeof TextButtonDefinition>>, { root }: Self) {
  return <TextButton {...properties} testId={root['data-testid']} />;
}

/**
 * Keys of the font sizes in the theme. Line heights have only two steps: "medium" and "large"
 * share `lineHeightLarge`.
 */
const fontSizes = { small: 'fontSizeSmall', medium: 'fontSizeMedium', large: 'fontSizeLarge' } as const;
