/*
 * Supplies sample "indicator" nodes in several sizes, shapes and colours.
 */
import { type Examples, horizontalSpace, node, row } from '../../../../sample-backend/nodes';

/**
 * Parameters are spread after the colour, so an example can replace it. The older document calls
 * `node` directly instead, because it has its own colour and sets `diameter` outside
 * `styleOverrides`.
 */
const mark = (parameters: Readonly<Record<string, unknown>>) =>
  node('indicator', { color: 'qx-color-semantic-success-basis', ...parameters });

export const about = 'A coloured dot, such as the one next to the name of a store that is open.';

export const examples: Examples = {
  'Values of "size"': row([
    mark({ size: 'small' }),
    horizontalSpace(8),
    mark({ size: 'medium' }),
    horizontalSpace(8),
    mark({ size: 'large' }),
  ]),
  'A square': mark({ size: 'large', semanticLabel: 'Open', styleOverrides: { diameter: 16, shape: 'rectangle' } }),
  'An older document': node('indicator', { diameter: 12, color: 'danger' }),
};
