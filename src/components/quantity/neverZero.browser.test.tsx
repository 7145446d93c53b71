/*
 * Renders the "Never 0" example in a real browser, and clicks its buttons to check that the lowest
 * amount stays at 1.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openOnScreen } from '../testing';
import { examples } from './examples/quantity';

test('in the example "Never 0", minus never leads to 0', async () => {
  const { host, element, close } = openOnScreen();
  onTestFinished(close);
  // The example is found by its caption, so a caption that no longer starts with "Never 0" leaves
  // the page without a control.
  const [, example] = Object.entries(examples).find(([caption]) => caption.startsWith('Never 0')) ?? [];
  await host.answer('action:load_page', { render: { body: [example] } });
  const amount = () => element.querySelector('input')?.value;
  await expect.poll(amount).toBe('1');
  const [minus, plus] = element.querySelectorAll('button');
  if (!minus || !plus) throw new Error('The control has no buttons.');
  await userEvent.click(plus);
  await userEvent.click(plus);
  // Two clicks on plus have led from 1 to 3. Minus then gives 2 and 1, and the third click must
  // change nothing.
  for (const left of ['2', '1', '1']) {
    // Without `force`, Playwright waits until a disabled button is enabled.
    await userEvent.click(minus, { force: true });
    await expect.poll(amount).toBe(left);
  }
});
