import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ThemeScope } from '../src/design/ThemeScope';
import { getBuiltInTheme } from '../src/design/theme';
import { PageHost } from '../src/engine/pages/PageHost';
import { loadGalleryPage, pageNamesByGroup } from './catalogue';
import { openExampleWithFakeServer } from './openExample';

/**
 * Gallery pages whose examples aren't tested here. A press on a video or a web view doesn't change the document, and
 * actions need the whole app, so `actionExamples.browser.test.ts` tests them.
 */
const pagesWithoutTest = ['videoPlayer', 'webView', ...(pageNamesByGroup.get('actions') ?? [])];
const names = [...pageNamesByGroup.values()].flat().filter((name) => !pagesWithoutTest.includes(name));
const galleryPages = await Promise.all(names.map(async (name) => [name, await loadGalleryPage(name)] as const));
const examples = galleryPages.flatMap(([name, galleryPage]) =>
  Object.entries(galleryPage?.examples ?? {}).map(([caption, example]) => [name, caption, example] as const),
);

afterEach(() => vi.restoreAllMocks());

const controlSelector = 'button, a, summary, [role="button"], input:is([type="checkbox"], [type="radio"])';
/**
 * Errors that don't make a test fail. One of the examples shows a missing picture on purpose, and its error can
 * arrive during a later test.
 */
const expectedErrors = /^ResizeObserver|^The picture ".*" can't be loaded/;
/** Controls on which a press has no effect, because they are disabled or already selected. */
const idleControls = ':disabled, [aria-disabled="true"], [inert] *, [type="radio"]:checked';

test.each(examples)('example of %s, "%s": a press has an effect and causes no error', async (_, __, example) => {
  const report = vi.spyOn(console, 'error');
  let calls = 0;
  const { page, overlays } = openExampleWithFakeServer(example, () => calls++);
  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  root.render(
    <ThemeScope theme={getBuiltInTheme()}>
      <overlays.PageWithOverlays>
        <PageHost controller={page} />
      </overlays.PageWithOverlays>
    </ThemeScope>,
  );
  await expect.poll(() => element.querySelector('main')).not.toBeNull();
  /** Everything that a press can change: the number of requests, the fields and the document. */
  const now = () => {
    const inputs = [...element.querySelectorAll('input')].map(({ value, checked }) => [value, checked]);
    return JSON.stringify([calls, inputs, element.innerHTML]);
  };
  // Some buttons send the content of a field, and do nothing if the field is empty.
  for (const field of element.querySelectorAll('input')) {
    if (field.matches('[type="text"]:read-write') && field.value === '') await userEvent.fill(field, 'cola');
  }
  const pressable = [...element.querySelectorAll<HTMLElement>(controlSelector)].filter(
    (target) => !target.matches(idleControls),
  );
  let isIdle = pressable.length > 0;
  for (const target of pressable) {
    const before = now();
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
    // The effect of the last control may come late, for example if the page scrolls first.
    if (isIdle && target === pressable.at(-1)) await expect.poll(now).not.toBe(before);
    else await new Promise(requestAnimationFrame);
    if (now() !== before) isIdle = false;
    overlays.closeAll();
  }
  page.sendChangesAndClose();
  root.unmount();
  element.remove();
  const isExpected = (entry: unknown) => entry instanceof Error && expectedErrors.test(entry.message);
  expect(report.mock.calls.filter((call) => !call.some(isExpected))).toEqual([]);
});
