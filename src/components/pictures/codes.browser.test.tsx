/*
 * Checks QR codes and barcodes by reading them back: `scan` takes a screenshot of the drawn code
 * and passes its pixels to a decoder, so colours and margins count as well as the pattern. Further
 * tests cover the text below the bars, a text that is still empty, and a text that doesn't fit.
 */
import {
  BarcodeFormat,
  BinaryBitmap,
  DecodeHintType,
  HybridBinarizer,
  MultiFormatReader,
  RGBLuminanceSource,
} from '@zxing/library';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
// Runs after a failed expectation too, so that no drawing is left on the page for the next test.
afterEach(() => drawn.remove());

/** Takes a screenshot of the element, and returns the text that a scanner reads from it. */
async function scan(element: Element): Promise<string> {
  const base64 = await page.elementLocator(element).screenshot({ save: false });
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob());
  const { width, height } = picture;
  const canvas = new OffscreenCanvas(width, height).getContext('2d');
  canvas?.drawImage(picture, 0, 0);
  const { data } = canvas?.getImageData(0, 0, width, height) ?? { data: [] };
  // The canvas data has four bytes per pixel, and the red one serves as the grey value: pixel 3 is
  // read from index 12.
  const greys = Uint8ClampedArray.from({ length: width * height }, (_, at) => data[4 * at] ?? 0);
  const hints = new Map([[DecodeHintType.POSSIBLE_FORMATS, [BarcodeFormat.QR_CODE, BarcodeFormat.CODABAR]]]);
  const bitmap = new BinaryBitmap(new HybridBinarizer(new RGBLuminanceSource(greys, width, height)));
  return new MultiFormatReader().decode(bitmap, hints).getText();
}

const white = { color: 'qx-color-neutral-0', backgroundColor: 'qx-color-neutral-100' };

test.each([
  ['qrCode', { data: 'order:4711' }],
  ['qrCode', { data: 'Käse für Ana 🧀', roundEdges: true }],
  ['qrCode', { data: 'white on white', styleOverrides: white }],
  ['barcode', { data: '0123456789' }],
  // Without a "+", because the decoder expects a wrong pattern for it.
  ['barcode', { data: '1-$:/.' }],
  ['barcode', { data: '4711', width: 200, height: 50, drawText: false, ...white }],
])('a scanner can read a %s from the screen, in dark mode too: %j', async (type, parameters) => {
  for (const mode of ['light', 'dark'] as const) {
    drawn = drawNodes([{ type, key: 'code', parameters }], { mode });
    // A Codabar barcode begins with "A" and ends with "B". This decoder includes both in the text.
    expect(await scan(drawn.find('code'))).toBe(type === 'barcode' ? `A${parameters.data}B` : parameters.data);
    // The dark drawing is left to `afterEach`, which would otherwise remove the same drawing a
    // second time.
    if (mode === 'light') drawn.remove();
  }
});

test('the text below a barcode has the same colour as its bars', () => {
  drawn = drawNodes([{ type: 'barcode', key: 'code', parameters: { data: '4711', ...white } }]);
  const bars = drawn.find('code').querySelector('path');
  expect(getComputedStyle(drawn.find('code_barcode')).color).toBe(bars && getComputedStyle(bars).fill);
});

test('a code whose text comes from the state later is empty until then, and reports no error', () => {
  const parameters = { data: { value: '', reactivePath: 'code' } };
  drawn = drawNodes(['qrCode', 'barcode'].map((type) => ({ type, parameters })));
  // Two nodes give a single path, because `barcode` returns null when its text yields no code.
  expect([...drawn.element.querySelectorAll('path')].map((path) => path.getAttribute('d'))).toEqual(['']);
  expect(drawn.problems).toEqual([]);
});

// Each "ä" takes two bytes in UTF-8, so the first text needs 2400 bytes. "A" marks the start of a
// Codabar barcode and isn't accepted as content.
test.each([
  ['qrCode', 'ä'.repeat(1200)],
  ['barcode', 'A123'],
])('a %s shows nothing if it can not contain its text, and reports that without quoting the text', (type, data) => {
  drawn = drawNodes([{ type, key: 'code', parameters: { data } }]);
  expect(drawn.element.querySelector('svg')).toBeNull();
  // The key identifies the node in the report, so the message can do without the text.
  expect(drawn.problems.map(({ key, error }) => [key, String(error).includes(data)])).toEqual([['code', false]]);
});
