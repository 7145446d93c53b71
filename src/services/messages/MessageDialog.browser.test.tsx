/*
 * Renders the dialog in a box of 360 by 640 pixels and measures its layout, with normal and
 * doubled letters.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { ThemeScope } from '../../design/ThemeScope';
import { getBuiltInTheme } from '../../design/theme';
import { standaloneLayer } from '../../engine/overlays/testing';
import { MessageDialog } from './MessageDialog';

/**
 * Replaced by each test with its own cleanup, which then runs even if an expectation fails.
 */
let remove = () => {};
afterEach(() => remove());

test.each([
  ['100%', false],
  ['200%', true],
])(
  'with a font size of %s, the text of a long dialog scrolls: %s, and its buttons stay visible',
  async (letters, scrolls) => {
    // This is set on the whole document, so the cleanup has to reset it for the next case.
    document.documentElement.style.fontSize = letters;
    const element = document.body.appendChild(document.createElement('div'));
    element.style.cssText = 'position: absolute; inset: 0; height: 640px; width: 360px';
    const root = createRoot(element);
    remove = () => {
      root.unmount();
      element.remove();
      document.documentElement.style.fontSize = '';
    };
    const description =
      'Everything in it will be gone, and you would have to put it all into the cart once more. '.repeat(2);
    const answers = { primaryButtonLabel: 'Keep everything', secondaryButtonLabel: 'Empty the cart' };
    root.render(
      <ThemeScope theme={getBuiltInTheme()}>
        <MessageDialog title="Empty the cart?" description={description} {...answers} layer={standaloneLayer} />
      </ThemeScope>,
    );
    await expect.poll(() => element.querySelector('section')).toBeTruthy();
    const box = element.querySelector('section') as HTMLElement;
    const [, question, buttons] = box.children as unknown as HTMLElement[];
    // The question shows its full height: what scrolls is the box around it, not the text.
    expect(question?.scrollHeight).toBe(question?.clientHeight);
    expect([box.scrollHeight > box.clientHeight, box.scrollWidth]).toEqual([scrolls, box.clientWidth]);
    // The browser limits 1e6 to the furthest scroll position, so the buttons are checked at the
    // top and at the very end.
    for (const place of [0, 1e6]) {
      box.scrollTop = place;
      const answer = buttons?.lastElementChild?.getBoundingClientRect();
      expect(answer?.bottom).toBeLessThan(box.getBoundingClientRect().bottom);
    }
  },
);
