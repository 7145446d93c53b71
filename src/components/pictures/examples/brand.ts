import { type Examples, node, row } from '../../../../sample-backend/nodes';

export const about = 'The shop’s logo, in the version that suits the colour behind it.';

export const examples: Examples = {
  'Sizes: xsmall, small, medium, large, xlarge': ['xsmall', 'small', 'medium', 'large', 'xlarge'].map((size) =>
    node('brand', { size }),
  ),
  'The sign alone': row([
    node('brand', { variant: 'icon', size: 'xsmall' }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'small' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'medium' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'large' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'icon', size: 'xlarge' }) }),
  ]),
  Upright: row([
    node('brand', { variant: 'vertical', size: 'xsmall' }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'vertical', size: 'small' }) }),
    node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { variant: 'vertical', size: 'medium' }) }),
  ]),
  'On colour and on dark': node('container', {
    color: 'qx-color-semantic-info-basis',
    padding: 16,
    child: row([
      node('brand', { variant: 'icon', color: 'onColor', size: 'large' }),
      node('padding', { paddingLeft: 'qx-space-4', child: node('brand', { color: 'onDark', size: 'large' }) }),
    ]),
  }),
};
