import { type Examples, node } from '../../../../sample-backend/nodes';

export const about =
  'A number as bars for scanners ("Codabar"). It holds digits and the signs "-$:/.+", and is dark on light in every theme.';

export const examples: Examples = {
  'With its number below': node('barcode', { data: '4711-0815', semanticLabel: 'Customer card 4711-0815' }, 'card'),
  'Bars only, in colours and a size of its own': node('barcode', {
    data: '123456',
    drawText: false,
    width: 300,
    height: 60,
    color: 'qx-color-semantic-info-text',
    backgroundColor: 'qx-color-brand-accent-warm-background',
  }),
};
