/*
 * Checks in a browser where notices appear, by comparing the edges of what is drawn. The first
 * test opens a tray, dialog, menu or page on a small screen, shows a long banner, and compares the
 * bottom of the banner with the top of what was opened. The second measures the gap between a
 * banner and bottom bars of two heights. Each run starts its own app with prepared responses and
 * closes it at the end.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { startApp } from './testing';

const text = (words: string) => ({ type: 'text', parameters: { text: words } });
/**
 * Sixty lines don't fit into 568 pixels, so the tray, the menu and the opened page all have more
 * content than the screen can show.
 */
const choices = { type: 'column', parameters: { children: Array.from({ length: 60 }, () => text('Choice')) } };
const question = { messageType: 'dialog', message: 'Are you sure? '.repeat(99) };
const start = {
  type: 'page',
  body: [
    { type: 'tray', parameters: { child: text('Tray'), content: choices } },
    {
      type: 'button',
      parameters: { text: 'Dialog', onTap: { url: 'action:action_confirmation', parameters: question } },
    },
    {
      type: 'openContainer',
      parameters: { closedChild: text('Page'), openChild: { type: 'page', parameters: { body: [choices] } } },
    },
  ],
  drawer: choices,
};

test.each([
  ['Tray', 'above it'],
  ['Dialog', 'above it'],
  // The button that opens the page's menu
  ['☰', 'above it'],
  ['Page', 'over its end'],
])('on a small phone with large letters, a long message appears over what "%s" opens: %s', async (name, place) => {
  // Registered before the changes below, so that they are undone even if an expectation fails.
  // Later tests would otherwise run with doubled letters on a tiny screen.
  onTestFinished(async () => {
    document.documentElement.style.fontSize = '';
    await page.viewport(390, 844);
  });
  await page.viewport(320, 568);
  document.documentElement.style.fontSize = '200%';
  const { element, messages, navigation, close } = await startApp('/home', {
    '/home': () => Response.json({ render: [start] }),
  });
  const opener = () => [...element.querySelectorAll('button, span')].find(({ textContent }) => textContent === name);
  await expect.poll(opener).toBeDefined();
  (opener() as HTMLElement).click();
  const overlay = () => element.querySelector('[data-overlay] :is(dialog, main)')?.getBoundingClientRect();
  // Waits until the overlay has slid in.
  await expect.poll(() => overlay()?.bottom).toBeLessThanOrEqual(568);
  messages.showOrPostpone({ type: 'banner', message: 'Some things in your cart come a day later. '.repeat(9) });
  const message = () => element.querySelector('[data-testid=notice]')?.getBoundingClientRect();
  await expect.poll(message).toBeDefined();
  // If the overlay starts at 150, a notice that ends at 140 gives true, and one that ends at 200
  // gives false.
  expect((message() as DOMRect).bottom <= (overlay() as DOMRect).top).toBe(place === 'above it');
  messages.removeAllNotices();
  navigation.closeTop();
  await close();
});

test.skipIf(!CSS.supports('bottom: anchor(--bar top)'))(
  'a message appears right above the page’s bottom bar, whatever the height of the bar',
  async () => {
    const bottomBar = (height: number) => ({ type: 'sizedBox', key: 'bar', parameters: { height } });
    const { element, messages, navigation, close } = await startApp('/home', {
      '/home': () => Response.json({ render: [{ type: 'page', body: [], bottomBar: bottomBar(40) }] }),
      '/cart': () => Response.json({ render: [{ type: 'page', body: [], bottomBar: bottomBar(150) }] }),
    });
    // Ignores inert pages, so that the bar of a covered page isn't measured. A missing element
    // counts as 0, so the polls go on until it is drawn.
    const edge = (name: string, side: 'top' | 'bottom') =>
      element
        .querySelector(`section:not([inert]) [data-testid=${name}], [data-message] [data-testid=${name}]`)
        ?.getBoundingClientRect()[side] ?? 0;
    for (const height of [40, 150]) {
      // Only the second round opens `/cart`; the first measures the page that the app started
      // with.
      if (height > 40) navigation.openPageUnlessJustOpened({ path: '/cart', address: '/cart', parameters: {} });
      await expect.poll(() => edge('bar', 'bottom') - edge('bar', 'top')).toBe(height);
      messages.showOrPostpone({ type: 'banner', message: 'Saved', durationInSeconds: 999 });
      // A bar that starts at 804 needs a notice that ends at 788.
      await expect.poll(() => edge('bar', 'top') - edge('notice', 'bottom')).toBe(16);
    }
    messages.removeAllNotices();
    await close();
  },
);
