import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A text as a square code for scanners. It is dark on light in every theme, as they need it.';

export const examples: Examples = {
  'What the courier scans': node('qrCode', { data: 'order:4711', semanticLabel: 'Code of your order' }, 'order'),
  'Round edges, and a size and colour of its own': node('qrCode', {
    data: 'https://example.com/invite?from=ana',
    roundEdges: true,
    semanticLabel: 'Your invitation',
    styleOverrides: { size: 160, color: 'qx-color-semantic-info-text' },
  }),
};
