import { type Examples, node, open, wrap } from '../../../../sample-backend/nodes';

export const about = 'The button with a border, for what matters less than the main button beside it.';

export const examples: Examples = {
  Sizes: wrap(
    ['small', 'medium', 'large'].map((size) => node('outlineButton', { text: 'Add', onTap: open('/cart'), size })),
  ),
  'With an icon': wrap([
    node('outlineButton', {
      text: 'Add to basket',
      onTap: open('/cart'),
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
    node('outlineButton', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      icon: { iconName: 'arrow_right' },
      iconType: 'trailing',
    }),
    node('outlineButton', {
      text: 'Add',
      onTap: open('/cart'),
      size: 'small',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
    node('outlineButton', {
      text: 'Add',
      onTap: open('/cart'),
      size: 'large',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  'Loading keeps the width': wrap([
    node('outlineButton', { text: 'Add to basket', onTap: open('/cart') }),
    node('outlineButton', { text: 'Add to basket', onTap: open('/cart'), loading: true }),
    node('outlineButton', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      loading: true,
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  Disabled: wrap([
    node('outlineButton', { text: 'Add to basket', onTap: open('/cart'), disabled: true }),
    node('outlineButton', { text: 'No action' }),
    node('outlineButton', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      disabled: true,
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  Selected: node('outlineButton', { text: 'In your basket', onTap: open('/cart'), selected: true }),
  Raised: node('outlineButton', { text: 'Go to checkout', onTap: open('/cart'), elevation: 'elevated' }),
  'As wide as its place': [
    node('outlineButton', { text: 'Go to checkout', onTap: open('/cart'), shrinkWrapText: false, size: 'large' }),
    node('outlineButton', {
      text: 'Pay € 24.90',
      onTap: open('/cart'),
      shrinkWrapText: false,
      icon: { iconName: 'lock' },
      iconType: 'leading',
    }),
  ],
  'A long text': wrap([
    node('outlineButton', { text: 'Add all products of your last order to the basket', onTap: open('/cart') }),
    node('outlineButton', {
      text: 'Add all products of your last order to the basket and pay with the card that you used then',
      onTap: open('/cart'),
    }),
  ]),
  'Other networks': wrap([
    node('outlineButton', { text: 'Sign in', onTap: open('/cart'), iconType: 'social', socialIcon: 'google' }),
    node('outlineButton', { text: 'Sign in', onTap: open('/cart'), iconType: 'social', socialIcon: 'apple' }),
  ]),
  'Own values': wrap([
    node('outlineButton', {
      text: 'Flash sale',
      onTap: open('/cart'),
      backgroundColor: 'qx-color-brand-accent-exciting-basis',
      styleOverrides: { fontSize: 20, fontColor: 'qx-color-neutral-0' },
    }),
    node('outlineButton', {
      text: 'Text of 200 pixels',
      onTap: open('/cart'),
      styleOverrides: { customWidthSize: 200, borderSize: 2 },
    }),
  ]),
  'Older properties': [
    wrap([
      node('outlineButton', {
        text: 'Add to basket',
        prefixIcon: { iconName: 'shopping_cart' },
        color: 'dark',
        action: { type: 'post', url: '/cart/items' },
      }),
      node('outlineButton', {
        icon: { iconName: 'shopping_cart' },
        circle: true,
        action: { type: 'post', url: '/cart/items' },
      }),
    ]),
    node('outlineButton', { text: 'Full width', width: 2000, action: { type: 'post', url: '/cart/items' } }),
  ],
};
