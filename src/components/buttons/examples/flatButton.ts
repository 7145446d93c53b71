import { type Examples, node, open, wrap } from '../../../../sample-backend/nodes';

export const about = 'The filled button of older documents. New ones use "button".';

export const examples: Examples = {
  Sizes: wrap(
    ['small', 'medium', 'large'].map((size) => node('flatButton', { text: 'Add', onTap: open('/cart'), size })),
  ),
  'With an icon': wrap([
    node('flatButton', {
      text: 'Add to basket',
      onTap: open('/cart'),
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
    node('flatButton', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      icon: { iconName: 'arrow_right' },
      iconType: 'trailing',
    }),
    node('flatButton', {
      text: 'Add',
      onTap: open('/cart'),
      size: 'small',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
    node('flatButton', {
      text: 'Add',
      onTap: open('/cart'),
      size: 'large',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  'Loading keeps the width': wrap([
    node('flatButton', { text: 'Add to basket', onTap: open('/cart') }),
    node('flatButton', { text: 'Add to basket', onTap: open('/cart'), loading: true }),
    node('flatButton', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      loading: true,
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  Disabled: wrap([
    node('flatButton', { text: 'Add to basket', onTap: open('/cart'), disabled: true }),
    node('flatButton', { text: 'No action' }),
    node('flatButton', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      disabled: true,
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  Selected: node('flatButton', { text: 'In your basket', onTap: open('/cart'), selected: true }),
  Destructive: wrap([
    node('flatButton', { text: 'Empty basket', onTap: open('/cart'), destructive: true }),
    node('flatButton', { text: 'Empty basket', onTap: open('/cart'), destructive: true, disabled: true }),
  ]),
  Raised: node('flatButton', { text: 'Go to checkout', onTap: open('/cart'), elevation: 'elevated' }),
  'As wide as its place': [
    node('flatButton', { text: 'Go to checkout', onTap: open('/cart'), shrinkWrapText: false, size: 'large' }),
    node('flatButton', {
      text: 'Pay € 24.90',
      onTap: open('/cart'),
      shrinkWrapText: false,
      icon: { iconName: 'lock' },
      iconType: 'leading',
    }),
  ],
  'A long text': wrap([
    node('flatButton', { text: 'Add all products of your last order to the basket', onTap: open('/cart') }),
    node('flatButton', {
      text: 'Add all products of your last order to the basket and pay with the card that you used then',
      onTap: open('/cart'),
    }),
  ]),
  'Other networks': wrap([
    node('flatButton', { text: 'Sign in', onTap: open('/cart'), iconType: 'social', socialIcon: 'google' }),
    node('flatButton', { text: 'Sign in', onTap: open('/cart'), iconType: 'social', socialIcon: 'apple' }),
  ]),
  'Own values': wrap([
    node('flatButton', {
      text: 'Flash sale',
      onTap: open('/cart'),
      backgroundColor: 'qx-color-brand-accent-exciting-basis',
      styleOverrides: { fontSize: 20, fontColor: 'qx-color-neutral-0' },
    }),
    node('flatButton', {
      text: 'Text of 200 pixels',
      onTap: open('/cart'),
      styleOverrides: { customWidthSize: 200, borderSize: 2 },
    }),
  ]),
  'Older properties': [
    wrap([
      node('flatButton', {
        text: 'Add to basket',
        prefixIcon: { iconName: 'shopping_cart' },
        color: 'light',
        action: { type: 'post', url: '/cart/items' },
      }),
      node('flatButton', {
        icon: { iconName: 'shopping_cart' },
        circle: true,
        action: { type: 'post', url: '/cart/items' },
      }),
    ]),
    node('flatButton', { text: 'Full width', width: 2000, action: { type: 'post', url: '/cart/items' } }),
  ],
};
