import { buildUrlIfBundledAssetPath } from '../../design/buildUrlIfBundledAssetPath';
import { cssClass } from '../../design/cssClass';
import { buttonElevation, buttonIconType, size, socialIcon } from '../../design/enumerations';
import { ButtonStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import { type ColorToken, color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props, Resolved } from '../../engine/nodes/resolveProperties';
import { oneOf } from '../../records/codecs';
import { nested, type RecordOf, record } from '../../records/record';
import { Icon, IconDefinition, type IconProps, iconPropsFromDocument } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './Button.module.css';
import { appearanceClasses, type ButtonAppearance, cachedClass } from './buttonAppearance';
import { LoadingDots } from './LoadingDots';
import { UnstyledButton } from './UnstyledButton';
import { useButtonLoading } from './useCodeLoading';

const ButtonStyleOverrides = record('ButtonStyleOverrides', {
  /** In pixels. */
  fontSize: bound.real(),
  /** The size of the circle behind the icon, in pixels. */
  iconContainerSize: bound.real(),
  /** Has no effect. */
  lineHeight: bound.real(),
  /** The width of the border, in pixels. */
  borderSize: bound.real(),
  /** The width of the text, in pixels. Default: as wide as the text needs. */
  customWidthSize: bound.real(),
  fontColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  /** The colour of the circle behind the icon. */
  backgroundIcon: bound.oneOf(color)(),
});

export const OutlineButtonDefinition = record('OutlineButtonDefinition', {
  ...header,
  /**
   * The text of the button. If the text is too long, its font shrinks first, and then the text continues on a second
   * line.
   */
  text: bound.text(''),
  size: bound.oneOf(size)('medium'),
  /** "elevated" adds a shadow. */
  elevation: bound.oneOf(buttonElevation)('flat'),
  /**
   * The position of the icon: before or after the text. With "none" no icon is shown; "social" shows the logo chosen in
   * `socialIcon`.
   */
  iconType: bound.oneOf(buttonIconType)('none'),
  /** Shows moving dots instead of the text, and ignores taps. Use this while a request is running. */
  loading: bound.boolean(false),
  /** The action that runs on a tap. A button without an action is disabled. */
  onTap: action(),
  /** The icon. It is only shown if `iconType` is "leading" or "trailing". */
  icon: nested(IconDefinition)(),
  /** Shows a check mark instead of the text and the icon. */
  selected: bound.boolean(false),
  /** Default: the colour of the theme for this kind of button. */
  backgroundColor: bound.oneOf(color)(),
  /** If true, the button is as wide as its content. If false, it takes all the available width. */
  shrinkWrapText: bound.boolean(true),
  /** The logo to show if `iconType` is "social". */
  socialIcon: bound.oneOf(socialIcon)('google'),
  /** The text for screen readers. Default: the text of the button. */
  semanticLabel: bound.text(),
  styleOverrides: nested(ButtonStyleOverrides)(),
  disabled: bound.boolean(false),
});

export const FlatButtonDefinition = record('FlatButtonDefinition', {
  ...OutlineButtonDefinition.fields,
  /** Shows the button in the warning colour, for actions that delete something. */
  destructive: bound.boolean(false),
});

const ButtonDefinition = record('ButtonDefinition', {
  ...FlatButtonDefinition.fields,
  /** "primary" is a filled button, for the main action of the page. "secondary" has a border. */
  variant: bound.oneOf(oneOf(['primary', 'secondary']))('primary'),
});

type ButtonProps = Props<typeof ButtonDefinition, { readonly icon?: IconProps | undefined }>;

export function Button(props: ButtonProps) {
  const { text = '', size = 'medium', selected = false, styleOverrides: overrides, testId } = props;
  const [loading, onTap] = useButtonLoading(props.loading, props.onTap);
  const style = useStyle(ButtonStyle);
  const disabled = props.disabled || !(onTap || loading);
  const { variant = 'primary', elevation = 'flat', backgroundColor } = props;
  const state = findButtonState(selected, disabled, props.destructive);
  const options = { variant, size, elevation, backgroundColor, overrides, state } as const;
  const appearanceClass = cachedClass(style, options, () => buttonClasses(options, style));
  const { iconType = 'none', icon } = props;
  const hasIcon = !selected && (icon !== undefined || iconType === 'social');
  const shownIconType = hasIcon ? iconType : 'none';
  return (
    <UnstyledButton
      className={`${css.button} ${css[shownIconType] ?? ''} ${props.shrinkWrapText === false ? css.wide : ''} ${appearanceClass}`}
      disabled={disabled}
      busy={loading}
      onPress={onTap}
      label={props.semanticLabel ?? (selected ? text : undefined)}
      aria-pressed={selected || undefined}
      testId={testId}
    >
      {shownIconType !== 'none' && (
        <span className={css.icon} data-testid={partName(testId, 'button_icon')}>
          {shownIconType === 'social' ? (
            <img src={socialLogoUrl(props.socialIcon)} alt="" />
          ) : (
            <Icon {...icon} color={undefined} label={undefined} size={style[`${size}IconSize`]} />
          )}
        </span>
      )}
      {selected && !loading ? (
        <span className={css.check}>
          <Icon name="check" size={style[`${size}IconSize`]} testId={partName(testId, 'icon')} />
        </span>
      ) : (
        <Text
          className={css.text}
          color="inherit"
          fontSize={style[`${props.destructive ? 'large' : size}FontSize`]}
          fontWeight="qx-font-weight-medium"
          styleOverrides={overrides?.fontSize === undefined ? undefined : { fontSize: overrides.fontSize }}
          maxLines={1}
          textOverflow="wrap"
          testId={partName(testId, 'text')}
        >
          {text}
        </Text>
      )}
      {loading && (
        <LoadingDots
          className={css.dots}
          scheme={variant === 'primary' ? style.loadingSchemePrimary : style.loadingSchemeSecondary}
          testId={partName(testId, 'loading')}
        />
      )}
    </UnstyledButton>
  );
}

/** Draws the node types "button", "flatButton" and "outlineButton". */
export function renderButton({ key, icon, ...properties }: ButtonNode, self: Self) {
  return (
    <div {...self.root} className={`${css.place} ${properties.shrinkWrapText ? '' : css.fill}`}>
      <Button {...properties} icon={icon && iconPropsFromDocument(icon)} testId={self.partName('button')} />
    </div>
  );
}

export const button = component(ButtonDefinition, renderButton);

/**
 * The properties of a "button", "flatButton" or "outlineButton". A property is optional if one of these types doesn't
 * have it.
 */
type ButtonNode = Resolved<RecordOf<typeof OutlineButtonDefinition>> &
  Partial<Resolved<RecordOf<typeof ButtonDefinition>>>;

function socialLogoUrl(name: ButtonProps['socialIcon'] = 'google'): string | undefined {
  return buildUrlIfBundledAssetPath(
    `assets/social_icon/${name.charAt(0).toUpperCase()}${name.slice(1)}.svg`,
    'trelliq_core',
  );
}

function findButtonState(selected: boolean, disabled: boolean, destructive = false): AppearanceOptions['state'] {
  if (selected) return 'selected';
  if (disabled) return 'disabled';
  return destructive ? 'destructive' : 'ready';
}

interface AppearanceOptions {
  readonly variant: 'primary' | 'secondary';
  readonly size: NonNullable<ButtonProps['size']>;
  readonly elevation: ButtonProps['elevation'];
  readonly backgroundColor: ColorToken | undefined;
  readonly overrides: ButtonProps['styleOverrides'];
  /**
   * The state that determines the colours. If several states apply, the first one in this order is used: "selected",
   * "disabled", "destructive".
   */
  readonly state: 'selected' | 'disabled' | 'destructive' | 'ready';
}

function buttonClasses(options: AppearanceOptions, style: ButtonStyle): string {
  const { size, overrides } = options;
  const normal = resolveAppearance(options, style, false);
  const pressed = resolveAppearance(options, style, true);
  const sizeClass = cssClass({
    minHeight: style[`${size}ButtonSize`],
    '--icon-size': overrides?.iconContainerSize ?? style[`${size}IconContainer`],
    '--text-width': overrides?.customWidthSize,
  });
  return `${sizeClass} ${appearanceClasses(normal, pressed)}`;
}

/** Returns the colours, the border and the shadow of a button. Values in the document replace those of the theme. */
function resolveAppearance(options: AppearanceOptions, style: ButtonStyle, pressed: boolean): ButtonAppearance {
  const { elevation, backgroundColor, overrides } = options;
  const appearance = themeAppearance(options, style, pressed);
  return {
    text: overrides?.fontColor ?? appearance.text,
    fill: backgroundColor ?? appearance.fill,
    border: overrides?.borderSize ?? appearance.border,
    // If the document sets a border size but the theme has no border colour, the border gets this default colour.
    borderColor:
      appearance.borderColor ?? (overrides?.borderSize ? 'qx-color-brand-accent-cold-background' : undefined),
    shadow: elevation === 'elevated' ? (appearance.shadow ?? 'qx-elevation-4') : undefined,
    icon: overrides?.iconColor ?? appearance.icon,
    iconFill: overrides?.backgroundIcon ?? appearance.iconFill,
  };
}

function themeAppearance(
  { variant, state }: AppearanceOptions,
  style: ButtonStyle,
  pressed: boolean,
): ButtonAppearance {
  const primary = variant === 'primary';
  switch (state) {
    case 'selected':
      return {
        text: style.selectedFontColor,
        fill: style.selectedBackground,
        icon: style.selectedIconColor,
        iconFill: primary ? style.selectedBackgroundIconPrimary : style.selectedBackgroundIconSecondary,
      };
    case 'disabled':
      return {
        text: style.disabledFontColor,
        fill: style.disabledBackground,
        icon: style.disabledIconColor,
        iconFill: style.disabledBackgroundIcon,
      };
    case 'destructive':
      return {
        text: pressed ? style.disabledDestructiveFontColor : style.fontColorPrimary,
        fill: style.backgroundCritical,
        icon: style.selectedIconColor,
        iconFill: style.selectedBackgroundIconPrimary,
      };
    case 'ready':
      return pressed ? pressedAppearance(primary, style) : normalAppearance(primary, style);
  }
}

function normalAppearance(primary: boolean, style: ButtonStyle): ButtonAppearance {
  const icon = { icon: style.iconColor, iconFill: style.backgroundIcon };
  if (primary) return { ...icon, text: style.fontColorPrimary, fill: style.backgroundPrimary };
  return {
    ...icon,
    text: style.fontColorSecondary,
    fill: style.backgroundSecondary,
    border: style.borderSize,
    borderColor: style.borderColor,
  };
}

function pressedAppearance(primary: boolean, style: ButtonStyle): ButtonAppearance {
  const icon = { icon: style.pressedIconColor, iconFill: style.pressedBackgroundIcon };
  if (primary) {
    return {
      ...icon,
      text: style.pressedFontColorPrimary,
      fill: style.pressedBackgroundPrimary,
      shadow: style.pressedElevation,
    };
  }
  return {
    ...icon,
    text: style.pressedFontColorSecondary,
    fill: style.pressedBackgroundSecondary,
    border: style.pressedBorderSize,
    borderColor: style.pressedBorderColor,
  };
}
