/*
 * Gives sample nodes for the text button, keyed by the title of each example. The nodes are plain
 * data built with `node`, and the size variants are generated from a list and put together with
 * `wrap`.
 */
import { type Examples, node, openPageAction, wrap } from '../../../../sample-backend/nodes';

export const about = 'A button that consists of a label and an icon, without a background or a border.';

/**
 * `Disabled` leaves out `onPressed`, since a missing action is what disables this button. In
 * `Custom styles` the icon follows the label by default, so `iconLeftSpacing: 8` sets the gap and
 * `iconRightSpacing` would have no effect.
 */
export const examples: Examples = {
  Default: node('textButton', { label: 'Share this product', onPressed: openPageAction('/cart') }),
  Sizes: wrap(
    ['small', 'medium', 'large'].map((size) =>
      node('textButton', {
        label: 'See all products',
        onPressed: openPageAction('/cart'),
        size,
        styleOverrides: { iconName: 'chevron_right' },
      }),
    ),
  ),
  'The icon before the label': node('textButton', {
    label: 'Call the shop',
    onPressed: openPageAction('/cart'),
    iconPosition: 'leading',
    styleOverrides: { iconName: 'phone' },
  }),
  Disabled: node('textButton', { label: 'See all products', styleOverrides: { iconName: 'chevron_right' } }),
  'A long text': node('textButton', {
    label: 'See all the products that you bought in the last twelve months',
    onPressed: openPageAction('/cart'),
    styleOverrides: { iconName: 'chevron_right' },
  }),
  'Custom styles': node('textButton', {
    label: 'Remove',
    onPressed: openPageAction('/cart'),
    styleOverrides: {
      iconName: 'trash',
      defaultLabelColor: 'qx-color-semantic-error-text',
      iconColor: 'qx-color-semantic-error-text',
      iconSize: 20,
      fontSize: 18,
      iconLeftSpacing: 8,
    },
  }),
};
