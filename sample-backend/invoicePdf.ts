import { deliveryFeeCents } from './cart';
import { formatCentsAsDollars } from './catalogue';
import { describeOrderLine } from './invoice';
import { findOrder, type Order } from './orders';
import type { ShopRequest } from './shopRequest';

/** GET /api/invoice: the invoice of an order as a PDF file. */
export function createInvoicePdf(request: Pick<ShopRequest, 'ownerId' | 'fields'>): Buffer | undefined {
  const order = findOrder(request);
  return order && createPdf(invoiceLines(order));
}

function invoiceLines({ number, name, street, lines, total }: Order): readonly (readonly [string, string])[] {
  return [
    [`Invoice ${number}`, ''],
    ['', ''],
    [name, ''],
    [street, ''],
    ['', ''],
    ...lines.map(describeOrderLine),
    ['Delivery', formatCentsAsDollars(deliveryFeeCents)],
    ['Total', formatCentsAsDollars(total)],
  ];
}

/** Creates a PDF file with one page. Each line has a text on the left and an amount on the right. */
function createPdf(lines: readonly (readonly [string, string])[]): Buffer {
  const drawText = (text: string, x: number, row: number) =>
    `BT /F1 12 Tf ${x} ${780 - row * 20} Td (${text.replace(/[\\()]/g, '\\$&')}) Tj ET`;
  const content = lines
    .map(([words, amount], row) => `${drawText(words, 60, row)} ${drawText(amount, 460, row)}`)
    .join('\n');
  // Objects refer to each other by their position in this list: "2 0 R" is the second object.
  return joinPdfObjects([
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${Buffer.byteLength(content, 'latin1')} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>',
  ]);
}

/** Joins objects into a PDF file. The file ends with a table of the positions at which the objects start. */
function joinPdfObjects(objects: readonly string[]): Buffer {
  const header = '%PDF-1.4\n';
  const numberedObjects = objects.map((object, index) => `${index + 1} 0 obj\n${object}\nendobj\n`);
  const startOfObject = (index: number) =>
    Buffer.byteLength(header + numberedObjects.slice(0, index).join(''), 'latin1');
  const positions = objects.map((_, index) => `${String(startOfObject(index)).padStart(10, '0')} 00000 n \n`);
  const file = [
    header,
    ...numberedObjects,
    `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${positions.join('')}`,
    `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${startOfObject(objects.length)}\n%%EOF\n`,
  ].join('');
  return Buffer.from(file, 'latin1');
}
