import { type Examples, node, open, wrap } from '../../../../sample-backend/nodes';

export const about = 'A button in two looks and three sizes. Without an action it is disabled.';

export const examples: Examples = {
  Sizes: wrap(['small', 'medium', 'large'].map((size) => node('button', { text: 'Add', onTap: open('/cart'), size }))),
  Secondary: wrap([
    node('button', { text: 'Add', onTap: open('/cart'), variant: 'secondary', size: 'small' }),
    node('button', { text: 'Add', onTap: open('/cart'), variant: 'secondary' }),
    node('button', { text: 'Add', onTap: open('/cart'), variant: 'secondary', size: 'large' }),
    node('button', {
      text: 'Show the basket',
      onTap: open('/cart'),
      variant: 'secondary',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  'With an icon': wrap([
    node('button', {
      text: 'Add to basket',
      onTap: open('/cart'),
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
    node('button', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      icon: { iconName: 'arrow_right' },
      iconType: 'trailing',
    }),
    node('button', {
      text: 'Add',
      onTap: open('/cart'),
      size: 'small',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
    node('button', {
      text: 'Add',
      onTap: open('/cart'),
      size: 'large',
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  'Loading keeps the width': wrap([
    node('button', { text: 'Add to basket', onTap: open('/cart') }),
    node('button', { text: 'Add to basket', onTap: open('/cart'), loading: true }),
    node('button', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      loading: true,
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  Disabled: wrap([
    node('button', { text: 'Add to basket', onTap: open('/cart'), disabled: true }),
    node('button', { text: 'No action' }),
    node('button', {
      text: 'Go to checkout',
      onTap: open('/cart'),
      disabled: true,
      icon: { iconName: 'shopping_cart' },
      iconType: 'leading',
    }),
  ]),
  Selected: node('button', { text: 'In your basket', onTap: open('/cart'), selected: true }),
  Destructive: wrap([
    node('button', { text: 'Empty basket', onTap: open('/cart'), destructive: true }),
    node('button', { text: 'Empty basket', onTap: open('/cart'), destructive: true, disabled: true }),
  ]),
  Raised: node('button', { text: 'Go to checkout', onTap: open('/cart'), elevation: 'elevated' }),
  'As wide as its place': [
    node('button', { text: 'Go to checkout', onTap: open('/cart'), shrinkWrapText: false, size: 'large' }),
    node('button', {
      text: 'Pay € 24.90',
      onTap: open('/cart'),
      shrinkWrapText: false,
      icon: { iconName: 'lock' },
      iconType: 'leading',
    }),
  ],
  'A long text': wrap([
    node('button', { text: 'Add all products of your last order to the basket', onTap: open('/cart') }),
    node('button', {
      text: 'Add all products of your last order to the basket and pay with the card that you used then',
      onTap: open('/cart'),
    }),
  ]),
  'Other networks': wrap([
    node('button', { text: 'Sign in', onTap: open('/cart'), iconType: 'social', socialIcon: 'google' }),
    node('button', { text: 'Sign in', onTap: open('/cart'), iconType: 'social', socialIcon: 'apple' }),
  ]),
  'Own values': wrap([
    node('button', {
      text: 'Flash sale',
      onTap: open('/cart'),
      backgroundColor: 'qx-color-brand-accent-exciting-basis',
      styleOverrides: { fontSize: 20, fontColor: 'qx-color-neutral-0' },
    }),
    node('button', {
      text: 'Text of 200 pixels',
      onTap: open('/cart'),
      styleOverrides: { customWidthSize: 200, borderSize: 2 },
    }),
  ]),
};
