/*
 * Example tables, built from rows of header and body cells by two small helpers. Every row of a
 * table has the same number of cells, because the table reports uneven rows as an error in the
 * document.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

type Parameters = Readonly<Record<string, unknown>>;

/**
 * The extra parameters are spread last, so they can add to the label or replace it.
 */
const heading = (label: string, parameters?: Parameters) => node('tableHeader', { label, ...parameters });
const cell = (label: string, parameters?: Parameters) => node('tableCell', { label, ...parameters });
const right = { alignment: 'right' };

export const about =
  "A table. All columns have the same width, unless `columnWidths` says otherwise. If the columns don't fit on the screen, the table scrolls sideways.";

/**
 * Columns count from 0: in the invoice, column 1 is 56 pixels wide before text scaling, column 2
 * fits its content, and column 0 has no entry, so it takes the remaining width.
 */
export const examples: Examples = {
  'An invoice': node(
    'table',
    {
      semanticLabel: 'Invoice',
      columnWidths: { 1: 'FixedColumn:56', 2: 'IntrinsicColumn' },
      children: [
        [heading('Product'), heading('No.', right), heading('Price', right)],
        [cell('Sourdough bread'), cell('1', right), cell('3.90 €', right)],
        [cell('Free-range eggs, a box of ten'), cell('2', right), cell('7.80 €', right)],
        [
          cell('Total', { cellHighlight: 'on' }),
          cell('3', { ...right, cellHighlight: 'on' }),
          cell('11.70 €', { ...right, cellHighlight: 'on' }),
        ],
      ],
    },
    'invoice',
  ),
  'Wider than the screen': node('table', {
    columnWidths: { 0: 'FixedColumn:96' },
    children: [
      ['Opens', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'].map((day) => heading(day)),
      ['Bakery', '7:00', '7:00', '7:00', '7:00', '7:00', '8:00'].map((time) => cell(time)),
      ['Butcher', '8:00', '8:00', 'Closed', '8:00', '8:00', '8:00'].map((time) => cell(time)),
    ],
  }),
};
