import { cssClass } from '../../design/cssClass';
import { buttonElevation, iconButtonSize, iconButtonVariant, onOff } from '../../design/enumerations';
import { getIconLabel } from '../../design/icons';
import { IconButtonStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import type { Props } from '../../engine/nodes/resolveProperties';
import { withAliases } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { Icon, IconDefinition, type IconProps, iconPropsFromDocument } from '../pictures/Icon';
import { appearanceClasses, type ButtonAppearance, cachedClass } from './buttonAppearance';
import css from './IconButton.module.css';
import { LoadingDots } from './LoadingDots';
import { FlatButtonLegacyProperties } from './olderButton';
import { UnstyledButton } from './UnstyledButton';
import { useButtonLoading } from './useCodeLoading';

const IconButtonStyleOverrides = record('IconButtonStyleOverrides', {
  /** In pixels. */
  cornerRadius: bound.real(),
  /** The width of the border in the variant "secondary", in pixels. */
  borderWidthSecondary: bound.real(),
  /** How long each of the loading dots lights up, in milliseconds. */
  loadingAnimationDuration: bound.integer(),
  /** In pixels. */
  iconSize: bound.real(),
  /** Has no effect. */
  horizontalPadding: bound.real(),
  /** The colour of the icon while the button is disabled. */
  iconColorDisabled: bound.oneOf(color)(),
  /** The colour of the icon in the variants "tertiary" and "inherit". */
  iconColor: bound.oneOf(color)(),
  /** The colour of the icon during a tap, in the variants "primary" and "secondary". */
  iconColorBeingPressed: bound.oneOf(color)(),
  /** The colour of the icon in the variants "primary" and "secondary", except during a tap. */
  iconColorNotBeingPressed: bound.oneOf(color)(),
  /** The colour of the border in the variant "secondary", except during a tap. */
  borderColorNotBeingPressedSecondary: bound.oneOf(color)(),
  /** The colour of the border during a tap, in the variant "secondary". */
  borderColorBeingPressedSecondary: bound.oneOf(color)(),
  /**
   * The background colour in all variants and states. If it is set, `backgroundColorBeingPressed` and
   * `backgroundColorNotBeingPressed` have no effect.
   */
  backgroundColor: bound.oneOf(color)(),
  /** The background colour during a tap, in the variant "secondary". */
  backgroundColorBeingPressed: bound.oneOf(color)(),
  /** The background colour in the variant "secondary", except during a tap. */
  backgroundColorNotBeingPressed: bound.oneOf(color)(),
  /** The colour of the highlighted loading dot in all variants except "primary". */
  loadingDotColorHighlightMono: bound.oneOf(color)(),
  /** The colour of the highlighted loading dot in the variant "primary". */
  loadingDotColorHighlightColorful: bound.oneOf(color)(),
  /** The colour of the loading dots that aren't highlighted, in the variant "primary". */
  loadingDotColorNotHighlightColorful: bound.oneOf(color)(),
  /** The colour of the loading dots that aren't highlighted, in all variants except "primary". */
  loadingDotColorNotHighlightMono: bound.oneOf(color)(),
});

const IconButtonDefinition = record('IconButtonDefinition', {
  ...header,
  /** The icon. Its `semanticLabel` is the text for screen readers. */
  icon: nested(IconDefinition)(),
  variant: bound.oneOf(iconButtonVariant)('primary'),
  size: bound.oneOf(iconButtonSize)('medium'),
  /** "elevated" adds a shadow. */
  elevation: bound.oneOf(buttonElevation)('flat'),
  /** "on" shows moving dots instead of the icon, and ignores taps. Use this while a request is running. */
  loading: bound.oneOf(onOff)('off'),
  /** The action that runs on a tap. A button without an action is disabled. */
  onTap: action(),
  styleOverrides: withAliases(nested(IconButtonStyleOverrides)(), 'styleOverrides', 'stylesOverrides'),
});

type IconButtonProps = Props<typeof IconButtonDefinition, CodeProps>;

interface CodeProps {
  readonly icon?: IconProps | undefined;
  /** The text for screen readers. Default: the label in `icon`, or else the name of the icon. */
  readonly label?: string | undefined;
  /** Shows loading dots and ignores presses. */
  readonly loading?: boolean | undefined;
}

export function IconButton(props: IconButtonProps) {
  const { icon, variant = 'primary', size = 'medium', styleOverrides: overrides = {}, testId } = props;
  const [loading, onTap] = useButtonLoading(props.loading, props.onTap);
  const style = useStyle(IconButtonStyle);
  const options = { variant, size, elevation: props.elevation, overrides, enabled: Boolean(onTap) };
  const appearanceClass = cachedClass(style, options, () => buttonClasses(options, style));
  const iconName = icon?.name && getIconLabel(icon.name);
  return (
    <UnstyledButton
      className={`${css.button} ${appearanceClass}`}
      busy={loading}
      onPress={onTap}
      label={props.label ?? icon?.label ?? iconName}
      testId={testId}
    >
      {loading ? (
        <IconButtonDots
          variant={variant}
          size={size}
          dotDurationMs={style.loadingAnimationDuration}
          overrides={overrides}
          testId={partName(testId, 'loading_dots')}
        />
      ) : (
        <Icon
          {...icon}
          // The icon gets its colour from the button. It needs no label, because the button has one.
          color={undefined}
          label={undefined}
          size={overrides.iconSize ?? style[iconSizes[size]]}
          testId={partName(testId, 'icon')}
        />
      )}
    </UnstyledButton>
  );
}

export const iconButton = component(
  IconButtonDefinition,
  ({ key, icon, loading, ...properties }, { root }) => (
    <IconButton
      {...properties}
      icon={icon && iconPropsFromDocument(icon)}
      loading={loading === 'on'}
      testId={root['data-testid']}
    />
  ),
  {
    older: {
      record: FlatButtonLegacyProperties,
      onlyWith: ['icon'],
      rules: { icon: { from: 'icon', as: convertOlder.icon }, onTap: { from: 'action' } },
    },
  },
);

type Variant = NonNullable<IconButtonProps['variant']>;

const iconSizes = {
  tiny: 'sizeIconTiny',
  small: 'sizeIconSmall',
  medium: 'sizeIconMedium',
  large: 'sizeIconLarge',
} as const;

interface AppearanceOptions {
  readonly variant: Variant;
  readonly size: NonNullable<IconButtonProps['size']>;
  readonly elevation: IconButtonProps['elevation'];
  readonly overrides: NonNullable<IconButtonProps['styleOverrides']>;
  readonly enabled: boolean;
}

interface IconButtonDotsProps extends Pick<AppearanceOptions, 'variant' | 'size' | 'overrides'> {
  readonly dotDurationMs: number;
  readonly testId: string | undefined;
}

function IconButtonDots({ variant, size, dotDurationMs, overrides, testId }: IconButtonDotsProps) {
  const isOnDark = variant === 'primary';
  return (
    <LoadingDots
      size={size === 'tiny' ? 'small' : size}
      scheme={isOnDark ? 'onDark' : 'onLight'}
      highlight={isOnDark ? overrides.loadingDotColorHighlightColorful : overrides.loadingDotColorHighlightMono}
      color={isOnDark ? overrides.loadingDotColorNotHighlightColorful : overrides.loadingDotColorNotHighlightMono}
      dotDurationMs={overrides.loadingAnimationDuration ?? dotDurationMs}
      testId={testId}
    />
  );
}

function buttonClasses(options: AppearanceOptions, style: IconButtonStyle): string {
  const side = style[`${options.size}SizeContainer`];
  const normal = resolveAppearance(options, style, false);
  const pressed = resolveAppearance(options, style, true);
  const sizeClass = cssClass({
    width: side,
    height: side,
    borderRadius: options.overrides.cornerRadius ?? style.cornerRadius,
    transitionDuration: `${style.animationMilliseconds}ms`,
  });
  return `${sizeClass} ${appearanceClasses(normal, pressed)}`;
}

/** Returns the colours, the border and the shadow of a button. Values in the document replace those of the theme. */
function resolveAppearance(
  { variant, elevation, overrides, enabled }: AppearanceOptions,
  style: IconButtonStyle,
  pressed: boolean,
): ButtonAppearance {
  const appearance = enabled
    ? enabledAppearance(variant, overrides, style, pressed)
    : disabledAppearance(variant, overrides, style);
  const shadow = pressed ? style.elevationBeingPressed : style.elevationNotBeingPressed;
  return {
    ...appearance,
    fill: overrides.backgroundColor ?? appearance.fill,
    shadow: elevation === 'elevated' ? shadow : appearance.shadow,
  };
}

function enabledAppearance(
  variant: Variant,
  overrides: AppearanceOptions['overrides'],
  style: IconButtonStyle,
  pressed: boolean,
): ButtonAppearance {
  const state = pressed ? 'BeingPressed' : 'NotBeingPressed';
  const shadow = style.elevationBeingPressed;
  switch (variant) {
    case 'inherit':
      return { text: overrides.iconColor ?? style.iconColorInherit, fill: style.backgroundColorInherit };
    case 'tertiary':
      return { text: overrides.iconColor ?? style.iconColorTertiary, fill: style.backgroundColorTertiary };
    case 'primary':
      return {
        text: overrides[`iconColor${state}`] ?? style[`iconColor${state}Primary`],
        fill: style.backgroundColorPrimary,
        shadow,
      };
    case 'secondary':
      return {
        text: overrides[`iconColor${state}`] ?? style[`iconColor${state}Secondary`],
        fill: overrides[`backgroundColor${state}`] ?? style[`backgroundColor${state}Secondary`],
        border: overrides.borderWidthSecondary ?? style.borderWidthSecondary,
        borderColor: overrides[`borderColor${state}Secondary`] ?? style[`borderColor${state}Secondary`],
        shadow,
      };
  }
}

function disabledAppearance(
  variant: Variant,
  overrides: AppearanceOptions['overrides'],
  style: IconButtonStyle,
): ButtonAppearance {
  const fills = {
    primary: style.backgroundColorDisabledPrimary,
    secondary: style.backgroundColorDisabledSecondary,
    tertiary: style.backgroundColorTertiary,
    inherit: style.backgroundColorInherit,
  };
  return { text: overrides.iconColorDisabled ?? style.iconColorDisabled, fill: fills[variant] };
}
