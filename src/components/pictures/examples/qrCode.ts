/*
 * Supplies two sample QR codes, a plain one and one with rounded edges.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'A QR code. It is dark on a light background in every theme, so that scanners can read it.';

/**
 * Size and colour belong inside "styleOverrides" here, unlike the barcode, which takes them as
 * direct properties.
 */
export const examples: Examples = {
  'A code for the courier': node('qrCode', { data: 'order:4711', semanticLabel: 'Code of your order' }, 'order'),
  'Rounded corners, with a custom size and colour': node('qrCode', {
    data: 'https://example.com/invite?from=ana',
    roundEdges: true,
    semanticLabel: 'Your invitation',
    styleOverrides: { size: 160, color: 'qx-color-semantic-info-text' },
  }),
};
