import axe from 'axe-core';
import { afterEach, expect, test } from 'vitest';
import { column, type Examples, type PageDocument } from '../../sample-backend/nodes';
import { type Drawn, drawPage } from './testing';

let drawn: Drawn<unknown> | undefined;
afterEach(() => {
  document.documentElement.style.fontSize = '';
  drawn?.remove();
});

const files = import.meta.glob<Examples>('./*/examples/*.ts', { eager: true, import: 'examples' });

/** One page for each file, with all of its example nodes. Examples that are whole pages are tested one by one. */
const pages = Object.entries(files).flatMap(([path, examples]) => {
  const name = path.replace(/^.*\/|\.ts$/g, '');
  const nodes = Object.values(examples).flatMap((example) => ('body' in example ? [] : example));
  const together: PageDocument = { type: 'page', body: [column(nodes, { padding: 'qx-space-4' })] };
  const single = Object.entries(examples).flatMap(([caption, example]) =>
    'body' in example ? [[`${name}, "${caption}",`, example] as const] : [],
  );
  return nodes.length > 0 ? [[name, together] as const, ...single] : single;
});

/**
 * Two rules don't apply: colours depend on the theme, and browsers already let the keyboard focus scrollable elements.
 */
const rules = { 'color-contrast': { enabled: false }, 'scrollable-region-focusable': { enabled: false } };

test.each(pages)('the example %s is drawn without an error and is accessible', async (_, page) => {
  drawn = drawPage(page);
  expect(drawn.problems).toEqual([]);
  const { violations } = await axe.run(drawn.element, { rules });
  expect(violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html}`)).toEqual([]);
});

test.each(pages)('the example %s is no wider than a small screen when the text is twice as large', async (_, page) => {
  document.documentElement.style.fontSize = '200%';
  drawn = drawPage(page, { width: 360 });
  const main = drawn.element.querySelector('main');
  await expect.poll(() => main?.scrollWidth).toBe(360);
});
