/*
 * Builds the icon button examples from two helpers: `sizes` varies the size within one variant,
 * and `variants` varies the variant with the same parameters.
 */
import { type Examples, node, wrap } from '../../../../sample-backend/nodes';

export const about =
  'A round button with an icon and no text. Give the icon a `semanticLabel`, so that screen readers can say what the button does.';

const onTap = { type: 'post', url: '/cart/items' };
/**
 * Passes the action itself, so these samples are always enabled.
 */
const sizes = (variant: string) =>
  wrap(
    ['tiny', 'small', 'medium', 'large'].map((size) =>
      node('iconButton', { icon: { iconName: 'plus' }, onTap, variant, size }),
    ),
  );

const heart = { iconName: 'heart' };
/**
 * Sets no action, so callers must pass `onTap` to get enabled buttons; `variants({})` gives the
 * disabled ones.
 */
const variants = (parameters: object) =>
  wrap(
    ['primary', 'secondary', 'tertiary', 'inherit'].map((variant) =>
      node('iconButton', { icon: heart, variant, ...parameters }),
    ),
  );

/**
 * The second custom sample uses the spelling `stylesOverrides`, which the definition accepts as
 * well. The last one shows an icon given by its code and an action under `action` instead of
 * `onTap`.
 */
export const examples: Examples = {
  Primary: sizes('primary'),
  Secondary: sizes('secondary'),
  Tertiary: sizes('tertiary'),
  Inherit: sizes('inherit'),
  Raised: variants({ onTap, elevation: 'elevated' }),
  Loading: variants({ onTap, loading: 'on' }),
  Disabled: variants({}),
  'Custom styles': wrap([
    node('iconButton', {
      icon: heart,
      onTap,
      styleOverrides: { cornerRadius: 8, iconSize: 16, backgroundColor: 'qx-color-semantic-error-text' },
    }),
    node('iconButton', {
      icon: heart,
      onTap,
      variant: 'secondary',
      stylesOverrides: { borderWidthSecondary: 2, iconColorNotBeingPressed: 'qx-color-semantic-error-text' },
    }),
  ]),
  'Older properties': node('iconButton', {
    icon: { iconCode: 57669, iconFontFamily: 'MaterialIcons', semanticLabel: 'Add to basket' },
    size: 'large',
    action: onTap,
  }),
};
