/*
 * Supplies a description and two sample barcodes, one with default looks and one that overrides
 * size and colours and hides the number.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about =
  'A barcode in the format "Codabar". It is dark on a light background in every theme, so that scanners can read it.';

/**
 * Digits and hyphens are in the set that encodeCodabar accepts; a letter would make it return
 * undefined.
 */
export const examples: Examples = {
  'With the number below': node('barcode', { data: '4711-0815', semanticLabel: 'Customer card 4711-0815' }, 'card'),
  'Without the number, with custom colours and size': node('barcode', {
    data: '123456',
    drawText: false,
    width: 300,
    height: 60,
    color: 'qx-color-semantic-info-text',
    backgroundColor: 'qx-color-brand-accent-warm-background',
  }),
};
