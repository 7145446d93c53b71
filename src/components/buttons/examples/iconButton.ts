import { type Examples, node, wrap } from '../../../../sample-backend/nodes';

export const about =
  'A round button that shows nothing but an icon. Give the icon a semantic label for those who listen.';

export const examples: Examples = {
  Primary: wrap(
    ['tiny', 'small', 'medium', 'large'].map((size) =>
      node('iconButton', {
        icon: { iconName: 'plus' },
        onTap: { type: 'post', url: '/cart/items' },
        variant: 'primary',
        size,
      }),
    ),
  ),
  Secondary: wrap(
    ['tiny', 'small', 'medium', 'large'].map((size) =>
      node('iconButton', {
        icon: { iconName: 'plus' },
        onTap: { type: 'post', url: '/cart/items' },
        variant: 'secondary',
        size,
      }),
    ),
  ),
  Tertiary: wrap(
    ['tiny', 'small', 'medium', 'large'].map((size) =>
      node('iconButton', {
        icon: { iconName: 'plus' },
        onTap: { type: 'post', url: '/cart/items' },
        variant: 'tertiary',
        size,
      }),
    ),
  ),
  Inherit: wrap(
    ['tiny', 'small', 'medium', 'large'].map((size) =>
      node('iconButton', {
        icon: { iconName: 'plus' },
        onTap: { type: 'post', url: '/cart/items' },
        variant: 'inherit',
        size,
      }),
    ),
  ),
  Raised: wrap(
    ['primary', 'secondary', 'tertiary', 'inherit'].map((variant) =>
      node('iconButton', {
        icon: { iconName: 'heart' },
        onTap: { type: 'post', url: '/cart/items' },
        variant,
        elevation: 'elevated',
      }),
    ),
  ),
  Loading: wrap(
    ['primary', 'secondary', 'tertiary', 'inherit'].map((variant) =>
      node('iconButton', {
        icon: { iconName: 'heart' },
        onTap: { type: 'post', url: '/cart/items' },
        variant,
        loading: 'on',
      }),
    ),
  ),
  Disabled: wrap(
    ['primary', 'secondary', 'tertiary', 'inherit'].map((variant) =>
      node('iconButton', { icon: { iconName: 'heart' }, variant }),
    ),
  ),
  'Own values': wrap([
    node('iconButton', {
      icon: { iconName: 'heart' },
      onTap: { type: 'post', url: '/cart/items' },
      styleOverrides: { cornerRadius: 8, iconSize: 16, backgroundColor: 'qx-color-semantic-error-text' },
    }),
    node('iconButton', {
      icon: { iconName: 'heart' },
      onTap: { type: 'post', url: '/cart/items' },
      variant: 'secondary',
      stylesOverrides: { borderWidthSecondary: 2, iconColorNotBeingPressed: 'qx-color-semantic-error-text' },
    }),
  ]),
  'Older properties': node('iconButton', {
    icon: { iconCode: 57669, iconFontFamily: 'MaterialIcons', semanticLabel: 'Add to basket' },
    size: 'large',
    action: { type: 'post', url: '/cart/items' },
  }),
};
