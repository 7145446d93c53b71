/*
 * Builds the example nodes for buttons with a text, grouped under the titles that serve as keys.
 * `examplesOf` makes the groups that suit every such type, `olderExamplesOf` adds the older
 * properties for the older types, and `examples` adds what only "button" needs. A change to a
 * shared group therefore shows up for all three types. Samples that should look enabled must pass
 * an action, because a button without one is drawn as disabled.
 */
import { type Examples, node, openPageAction, wrap } from '../../../../sample-backend/nodes';

/**
 * The sample "No action" in the group "Disabled" shows the last sentence: it has neither `onTap`
 * nor `disabled`.
 */
export const about = 'A button with a text, in two variants and three sizes. A button without an action is disabled.';

/**
 * Icon and position belong together, because `iconType` is "none" by default. The samples spread
 * this object last, so it would replace an icon given before it. The spread is shallow: all
 * samples share the same inner `icon` object, which must not be changed for a single one.
 */
const cart = { icon: { iconName: 'shopping_cart' }, iconType: 'leading' };

/** Examples for all types of buttons that have a text. */
const examplesOf = (type: string): Examples => ({
  Sizes: wrap(
    ['small', 'medium', 'large'].map((size) => node(type, { text: 'Add', onTap: openPageAction('/cart'), size })),
  ),
  'With an icon': wrap([
    node(type, { text: 'Add to basket', onTap: openPageAction('/cart'), ...cart }),
    node(type, {
      text: 'Go to checkout',
      onTap: openPageAction('/cart'),
      icon: { iconName: 'arrow_right' },
      iconType: 'trailing',
    }),
    node(type, { text: 'Add', onTap: openPageAction('/cart'), size: 'small', ...cart }),
    node(type, { text: 'Add', onTap: openPageAction('/cart'), size: 'large', ...cart }),
  ]),
  'While loading, the button keeps its width': wrap([
    node(type, { text: 'Add to basket', onTap: openPageAction('/cart') }),
    node(type, { text: 'Add to basket', onTap: openPageAction('/cart'), loading: true }),
    node(type, { text: 'Go to checkout', onTap: openPageAction('/cart'), loading: true, ...cart }),
  ]),
  Disabled: wrap([
    node(type, { text: 'Add to basket', onTap: openPageAction('/cart'), disabled: true }),
    node(type, { text: 'No action' }),
    node(type, { text: 'Go to checkout', onTap: openPageAction('/cart'), disabled: true, ...cart }),
  ]),
  Selected: node(type, { text: 'In your basket', onTap: openPageAction('/cart'), selected: true }),
  Raised: node(type, { text: 'Go to checkout', onTap: openPageAction('/cart'), elevation: 'elevated' }),
  'Full width': [
    node(type, { text: 'Go to checkout', onTap: openPageAction('/cart'), shrinkWrapText: false, size: 'large' }),
    node(type, {
      text: 'Pay € 24.90',
      onTap: openPageAction('/cart'),
      shrinkWrapText: false,
      icon: { iconName: 'lock' },
      iconType: 'leading',
    }),
  ],
  'A long text': wrap([
    node(type, { text: 'Add all products of your last order to the basket', onTap: openPageAction('/cart') }),
    node(type, {
      text: 'Add all products of your last order to the basket and pay with the card that you used then',
      onTap: openPageAction('/cart'),
    }),
  ]),
  'Sign-in with other accounts': wrap([
    node(type, { text: 'Sign in', onTap: openPageAction('/cart'), iconType: 'social', socialIcon: 'google' }),
    node(type, { text: 'Sign in', onTap: openPageAction('/cart'), iconType: 'social', socialIcon: 'apple' }),
  ]),
  'Custom styles': wrap([
    node(type, {
      text: 'Flash sale',
      onTap: openPageAction('/cart'),
      backgroundColor: 'qx-color-brand-accent-exciting-basis',
      styleOverrides: { fontSize: 20, fontColor: 'qx-color-neutral-0' },
    }),
    node(type, {
      text: 'Text of 200 pixels',
      onTap: openPageAction('/cart'),
      styleOverrides: { customWidthSize: 200, borderSize: 2 },
    }),
  ]),
});

/** Examples for the button types "flatButton" and "outlineButton", which older documents use. */
export const olderExamplesOf = (type: string, color: string): Examples => ({
  ...examplesOf(type),
  'Older properties': [
    wrap([
      node(type, {
        text: 'Add to basket',
        prefixIcon: { iconName: 'shopping_cart' },
        color,
        action: { type: 'post', url: '/cart/items' },
      }),
      node(type, { icon: { iconName: 'shopping_cart' }, circle: true, action: { type: 'post', url: '/cart/items' } }),
    ]),
    node(type, { text: 'Full width', width: 2000, action: { type: 'post', url: '/cart/items' } }),
  ],
});

/**
 * The shared groups leave out `variant` and so show the default, "primary"; the secondary look
 * needs its own group. A group added here with the title of a shared one, such as "Sizes", would
 * replace it, because the spread comes first. The second destructive sample shows that being
 * disabled wins: it gets the pale fill instead of the red one.
 */
export const examples: Examples = {
  ...examplesOf('button'),
  Secondary: wrap([
    node('button', { text: 'Add', onTap: openPageAction('/cart'), variant: 'secondary', size: 'small' }),
    node('button', { text: 'Add', onTap: openPageAction('/cart'), variant: 'secondary' }),
    node('button', { text: 'Add', onTap: openPageAction('/cart'), variant: 'secondary', size: 'large' }),
    node('button', { text: 'Show the basket', onTap: openPageAction('/cart'), variant: 'secondary', ...cart }),
  ]),
  Destructive: wrap([
    node('button', { text: 'Empty basket', onTap: openPageAction('/cart'), destructive: true }),
    node('button', { text: 'Empty basket', onTap: openPageAction('/cart'), destructive: true, disabled: true }),
  ]),
};
