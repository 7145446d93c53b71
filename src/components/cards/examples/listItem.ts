/*
 * Sample documents for the `listItem` component. Samples that depend on neighbouring rows are
 * arrays of nodes, the others are single nodes.
 */
import { type Examples, node, openPageAction, postAction } from '../../../../sample-backend/nodes';

export const about = 'One row of a list, with optional icons or an image.';

/**
 * The "Sparkling water" row has three separate actions: the heart opens the favourites, the bin
 * posts to the cart, and the row itself opens the product. `last: true` belongs on the final row
 * of a group, because it removes the line below. The padding samples show only `padding0` and
 * `padding24`, since `padding16` is the default and appears in the other rows. In the older
 * sample, `subTextLabel`, `prefixIcon`, `suffixIcon` and `action` are names that only the legacy
 * record has, so renaming them to current ones would defeat its purpose.
 */
export const examples: Examples = {
  'With a second line': [
    node('listItem', { text: 'Delivery address', onPressed: openPageAction('/address') }, 'address'),
    node(
      'listItem',
      {
        text: 'Delivery note',
        subText: 'Please ring twice, the dog is friendly',
        trailingIcon: { iconName: 'chevron_right' },
        onPressed: openPageAction('/note'),
      },
      'note',
    ),
  ],
  Icons: [
    node(
      'listItem',
      {
        text: 'Pay by card',
        subText: 'Ends in 4711',
        leadingIcon: { iconName: 'credit_card' },
        trailingIcon: { iconName: 'chevron_right' },
        onPressed: openPageAction('/payment'),
      },
      'card',
    ),
    node(
      'listItem',
      {
        text: 'Sparkling water',
        leadingIcon: { iconName: 'heart' },
        leadingIconOnPressed: openPageAction('/favourites'),
        trailingIcon: { iconName: 'trash' },
        trailingIconOnPressed: postAction('/api/cart/remove'),
        onPressed: openPageAction('/product?id=sparkling_water'),
      },
      'favourite',
    ),
  ],
  Images: [
    node(
      'listItem',
      {
        text: 'Beer & wine',
        leadingImage: '/api/pictures/beer.svg',
        onPressed: openPageAction('/category?id=beer-wine'),
      },
      'beer',
    ),
    node(
      'listItem',
      {
        text: 'Lager from the harbour brewery, brewed slowly, kept cold and brought to your door',
        subText: '6 cans · 330 ml each · returnable',
        leadingImage: '/api/pictures/beer_can.svg',
        trailingIcon: { iconName: 'chevron_right' },
      },
      'long',
    ),
  ],
  Selected: [
    node(
      'listItem',
      { text: 'Today, 18:40', selected: true, trailingIcon: { iconName: 'check' }, onPressed: postAction('/api/time') },
      'today',
    ),
    node('listItem', { text: 'Tomorrow, 9:00', last: true, onPressed: postAction('/api/time') }, 'tomorrow'),
  ],
  'Values of "padding"': [
    node('listItem', { text: 'At the edge', padding: 'padding0' }),
    node('listItem', { text: 'Further in', padding: 'padding24', last: true }),
  ],
  'An older document': node('listItem', {
    text: 'Orange juice',
    subTextLabel: 'Total:',
    subText: '$3.49',
    prefixIcon: { iconName: 'star', iconFontFamily: 'PavoIcons' },
    suffixIcon: { iconName: 'chevron_right', iconFontFamily: 'PavoIcons' },
    action: openPageAction('/product?id=orange_juice'),
  }),
};
