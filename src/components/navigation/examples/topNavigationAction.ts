/*
 * Supplies sample "topNavigationAction" buttons, most of them in rows to compare icons, variants
 * and sizes.
 */
import { type Examples, node, openPageAction, row } from '../../../../sample-backend/nodes';

/**
 * Parameters are spread after `onPressed`, so they can replace it. The disabled example relies on
 * this: it passes null, whereas leaving the property out would keep the action that opens "/cart".
 */
const action = (iconName: string, semanticLabel: string, parameters: Readonly<Record<string, unknown>> = {}) =>
  node('topNavigationAction', { icon: { iconName }, semanticLabel, onPressed: openPageAction('/cart'), ...parameters });

const variants = ['primary', 'secondary', 'tertiary', 'inherit'];

export const about = 'A button at the end of a top bar.';

/**
 * The variants use their own name as the label, which tells the otherwise equal hearts apart. The
 * older document has `action` in place of `onPressed`.
 */
export const examples: Examples = {
  Default: row([action('search', 'Search'), action('shopping_cart', 'Cart')]),
  'Values of "iconButtonVariant"': row(
    variants.map((iconButtonVariant) => action('heart', iconButtonVariant, { styleOverrides: { iconButtonVariant } })),
  ),
  'Larger buttons with more space': row(
    ['search', 'shopping_cart'].map((icon) =>
      action(icon, icon, { styleOverrides: { size: 'large', actionSpacing: 'qx-space-6' } }),
    ),
  ),
  Disabled: action('trash', 'Empty the cart', { onPressed: null }),
  'An older document': node('appBarAction', {
    icon: { iconName: 'search' },
    semanticLabel: 'Search',
    color: 'primary',
    action: openPageAction('/cart'),
  }),
};
