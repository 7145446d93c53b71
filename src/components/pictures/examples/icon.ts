/*
 * Supplies sample icons, grouped by the property they vary: size, colour, font, code point and
 * label. Rows put the icons side by side, and each icon after the first is wrapped in a padding
 * node that separates it from its neighbour. The last sample uses an older node type with a
 * different shape of parameters.
 */
import { type Examples, node, row } from '../../../../sample-backend/nodes';

export const about = 'An icon from one of four icon fonts.';

/**
 * In the size row, the third truck has no "iconSize" and so shows the default between "medium" and
 * "xlarge"; the last one sets 48 pixels through "styleOverrides" instead. In the font row, the
 * first cart names no font family, and "MaterialCommunityIcons" is asked for "cart" rather than
 * "shopping_cart", because icon names depend on the font. "iconWidget" is registered as the same
 * component as "icon".
 */
export const examples: Examples = {
  'Values of "iconSize", and 48 pixels': row([
    node('icon', { iconName: 'truck', iconSize: 'tiny' }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('icon', { iconName: 'truck', iconSize: 'medium' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('icon', { iconName: 'truck' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('icon', { iconName: 'truck', iconSize: 'xlarge' }) }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'truck', styleOverrides: { size: 48 } }),
    }),
  ]),
  Colours: row([
    node('icon', { iconName: 'heart', styleOverrides: { color: 'qx-color-semantic-error-basis' } }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'heart', styleOverrides: { color: 'qx-color-semantic-success-basis' } }),
    }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'heart', styleOverrides: { color: 'qx-color-semantic-info-basis' } }),
    }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'heart', styleOverrides: { color: 'qx-color-interface-label-secondary' } }),
    }),
  ]),
  'Values of "iconFontFamily"': row([
    node('icon', { iconName: 'shopping_cart' }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'shopping_cart', iconFontFamily: 'MaterialIcons' }),
    }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'cart', iconFontFamily: 'MaterialCommunityIcons' }),
    }),
    node('padding', {
      paddingLeft: 'qx-space-4',
      child: node('icon', { iconName: 'shopping_cart', iconFontFamily: 'FeatherIcons' }),
    }),
  ]),
  'By code point': row([
    node('icon', { iconCode: 983044, iconFontFamily: 'MaterialCommunityIcons' }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('icon', { iconCode: 61697, iconName: 'heart' }) }),
  ]),
  'With a label for screen readers': node('icon', { iconName: 'gift', semanticLabel: 'A gift comes with this order' }),
  'An older document': node('iconWidget', {
    icon: { iconName: 'star' },
    color: 'primary',
    size: 32,
  }),
};
