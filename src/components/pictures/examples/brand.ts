/*
 * Supplies sample logos, each captioned with the property it varies. The first entry is a list
 * generated from the size names, while the variants are written out as rows. In a row, the first
 * logo stands bare and each later one sits in a padding node, which makes the gap between
 * neighbours.
 */
import { type Examples, node, row } from '../../../../sample-backend/nodes';

export const about = 'The logo of the shop.';

/**
 * The colour samples sit in a coloured container, because "onColor" and "onDark" are meant for
 * such a background and can't be judged on a plain one.
 */
export const examples: Examples = {
  'Values of "size"': ['xsmall', 'small', 'medium', 'large', 'xlarge'].map((size) => node('brand', { size })),
  'The variant "icon"': row([
    node('brand', { variant: 'icon', size: 'xsmall' }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'small' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'medium' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'large' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'xlarge' }) }),
  ]),
  'The variant "vertical"': row([
    node('brand', { variant: 'vertical', size: 'xsmall' }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'vertical', size: 'small' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'vertical', size: 'medium' }) }),
  ]),
  'On a coloured background: "onColor" and "onDark"': node('container', {
    color: 'qx-color-semantic-info-basis',
    padding: 16,
    child: row([
      node('brand', { variant: 'icon', color: 'onColor', size: 'large' }),
      node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { color: 'onDark', size: 'large' }) }),
    ]),
  }),
};
