/*
 * Renders parts of the gallery in a browser, namely the frame around an example and the table of
 * properties, and compares what they show with the expected documents, requests and results. Each
 * test draws its content with `show`, polls until it has appeared and calls `remove` at the end.
 * Polling is needed because rendering finishes later than the call that starts it.
 */
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { node, postAction } from '../sample-backend/nodes';
import { loadGalleryPage } from './catalogue';
import { Example } from './Example';
import { Properties } from './Properties';

test('shows an example with its document, and the request after a tap', async () => {
  const example = node('button', { text: 'Add', onTap: postAction('/api/cart/change', { id: 'cola' }) }, 'add');
  const { element, remove } = show(<Example galleryPage="button" caption="A button" example={example} />);
  // Until the `pre` element exists, this gives "null", which `JSON.parse` accepts, so the poll can
  // go on.
  const documentText = () => element.querySelector('pre:last-of-type')?.textContent ?? 'null';
  await expect.poll(() => JSON.parse(documentText())).toEqual(example);
  await expect.poll(() => element.querySelector('[data-testid="add"] button')).not.toBeNull();
  element.querySelector<HTMLElement>('[data-testid="add"] button')?.click();
  const sent = { type: 'post', url: '/api/cart/change', parameters: { id: 'cola' } };
  await expect.poll(() => JSON.parse(element.querySelector('output pre')?.textContent ?? 'null')).toEqual(sent);
  remove();
});

test('a tray in an example opens inside the window, even if the example starts above it', async () => {
  await loadGalleryPage('tray');
  const child = node('text', { text: 'Open' });
  const example = [node('sizedBox', { height: 1500 }), node('tray', { child, content: child }, 'tray')];
  const { element, remove } = show(<Example galleryPage="tray" caption="A tray" example={example} />);
  await expect.poll(() => element.querySelector('[data-testid=tray] button')).not.toBeNull();
  element.querySelector<HTMLElement>('[data-testid=tray] button')?.click();
  // The tray must end at the lower edge of the window, wherever the tall example itself ends.
  await expect
    .poll(() => element.querySelector('dialog, [role=dialog]')?.getBoundingClientRect().bottom)
    .toBe(innerHeight);
  remove();
});

test('the calculation in the manual gives the results that the manual explains', async () => {
  const { examples = {} } = (await loadGalleryPage('state')) ?? {};
  const caption = 'What each of you pays';
  const { element, remove } = show(<Example galleryPage="state" caption={caption} example={examples[caption] ?? []} />);
  const text = (key: string) => element.querySelector(`[data-testid=${key}]`)?.textContent;
  await expect.poll(() => element.querySelectorAll('[type=radio]').length).toBe(3);
  // Each row holds the index of a radio button, and the share and total after a click on it. The
  // index plus one, times the share, gives the total: 3 × 20 = 60, 2 × 21 = 42 and 1 × 24 = 24.
  for (const [place, amounts] of [
    [2, ['20', '60']],
    [1, ['21', '42']],
    [0, ['24', '24']],
  ] as const) {
    element.querySelectorAll<HTMLElement>('[type=radio]')[place]?.click();
    await expect.poll(() => [text('share'), text('total')]).toEqual(amounts);
  }
  remove();
});

test('the table shows the accepted values, default and older names of each property', async () => {
  const galleryPage = await loadGalleryPage('card');
  const { element, remove } = show(<Properties tables={galleryPage?.tables ?? []} />);
  // Gives an empty array while the property has no row yet, so the first poll below waits for the
  // table.
  const cells = (property: string) => {
    const row = [...element.querySelectorAll('tbody tr')].find(
      (row) => row.querySelector('th')?.textContent === property,
    );
    return [...(row?.querySelectorAll('td') ?? [])].map((cell) => cell.textContent);
  };
  await expect.poll(() => cells('cornerRadius')).toEqual([expect.stringContaining('"radius8"'), '"radius4"', 'yes']);
  expect(cells('onPressed')).toEqual([expect.stringMatching(/^action.*In older documents action$/), '', '']);
  expect(cells('borderColor')).toEqual([expect.stringMatching(/^color/), '', 'yes']);
  remove();
});

function show(content: React.ReactNode) {
  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  root.render(content);
  return {
    element,
    // React unmounts first, so that effects can clean up while their elements are still in the
    // document.
    remove() {
      root.unmount();
      element.remove();
    },
  };
}
