/*
 * Draws each family's examples in every typical layout and expects none of the layout problems
 * that `drawPage` reports.
 */
import { expect, test } from 'vitest';
import { drawPage } from '../src/components/testing';
import { families, loadGalleryPage } from './catalogue';

const keepInside = ['With pictures in the place of texts', 'From right to left'];

test.each(families)('the examples of "%s" cause no layout problems in any typical layout', async (family) => {
  const { examples = {} } = (await loadGalleryPage(`family:${family}`)) ?? {};
  for (const [caption, page] of Object.entries(examples)) {
    const direction = caption === 'From right to left' ? 'rtl' : 'ltr';
    const { element, problems, remove } = drawPage(page, { direction });
    expect(problems, caption).toEqual([]);
    // `scrollWidth` includes content that overflows, so a page that needs more room would raise it
    // above 390.
    if (keepInside.includes(caption)) expect(element.querySelector('main')?.scrollWidth, caption).toBe(390);
    remove();
  }
});
