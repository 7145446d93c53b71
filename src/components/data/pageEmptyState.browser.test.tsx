/*
 * Browser tests that draw an empty state from document parameters, then check its parts in the
 * page and the actions that its buttons run.
 */
import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn;
afterEach(() => drawn.remove());

/**
 * Waits until the node is drawn, then returns a function that finds a part by its test id, or null
 * if that part is missing.
 */
async function draw(parameters: object) {
  drawn = drawNodes([{ type: 'pageEmptyState', key: 'empty', parameters }]);
  await expect.poll(() => drawn.find('empty')).toBeDefined();
  return (part: string) => drawn.element.querySelector<HTMLElement>(`[data-testid="empty_${part}"]`);
}

test('two buttons have the same width, and each runs its action', async () => {
  const part = await draw({
    primaryButtonText: 'Try again',
    primaryButtonOnPressed: { url: '/again' },
    secondaryButtonText: 'Back',
    secondaryButtonOnPressed: { url: '/back' },
  });
  // The secondary button comes first in the page, but the clicks below start with the primary one.
  const [second, first] = [part('secondary_button'), part('primary_button')];
  expect(second?.offsetWidth).toBe(first?.offsetWidth);
  first?.click();
  second?.click();
  expect(drawn.runs.map(({ action }) => action.url)).toEqual(['/again', '/back']);
});

test('a title or button without a text is not drawn', async () => {
  const part = await draw({ text: 'Nothing here' });
  // The text must be present, which shows that the missing parts were left out of a finished
  // drawing.
  expect(['header', 'text', 'primary_button'].map((name) => part(name) !== null)).toEqual([false, true, false]);
});
