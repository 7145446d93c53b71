import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { ThemeScope } from '../src/design/ThemeScope';
import { findBuiltInThemeOrDefault } from '../src/design/theme';
import { PageHost } from '../src/engine/pages/PageHost';
import { groups, loadTopic } from './catalogue';
import { openExample } from './openExample';

/** What they do can't be seen in the document. Those of actions have a test of their own, in the app itself. */
const others = ['videoPlayer', 'webView', ...(groups.get('actions') ?? [])];
const names = [...groups.values()].flat().filter((name) => !others.includes(name));
const topics = await Promise.all(names.map(async (name) => [name, await loadTopic(name)] as const));
const examples = topics.flatMap(([name, topic]) =>
  Object.entries(topic?.examples ?? {}).map(([caption, example]) => [name, caption, example] as const),
);

afterEach(() => vi.restoreAllMocks());

const targets = 'button, a, summary, [role="button"], input:is([type="checkbox"], [type="radio"])';
/** One example shows a picture that isn't there; its report may come in time. */
const expected = /^ResizeObserver|^The picture ".*" can't be loaded/;
/** Out of use, or chosen already. */
const still = ':disabled, [aria-disabled="true"], [inert] *, [type="radio"]:checked';

test.each(examples)('%s, "%s": a press does something, and nothing is reported', async (_, __, example) => {
  const report = vi.spyOn(console, 'error');
  let calls = 0;
  const { page, overlays } = openExample(example, () => calls++);
  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  root.render(
    <ThemeScope theme={findBuiltInThemeOrDefault()}>
      <overlays.Around>
        <PageHost controller={page} />
      </overlays.Around>
    </ThemeScope>,
  );
  await expect.poll(() => element.querySelector('main')).not.toBeNull();
  /** What has been asked for and what the screen shows. */
  const now = () => {
    const inputs = [...element.querySelectorAll('input')].map(({ value, checked }) => [value, checked]);
    return JSON.stringify([calls, inputs, element.innerHTML]);
  };
  // Some buttons send what stands in a field, and nothing without it.
  for (const field of element.querySelectorAll('input')) {
    if (field.matches('[type="text"]:read-write') && field.value === '') await userEvent.fill(field, 'cola');
  }
  const pressable = [...element.querySelectorAll<HTMLElement>(targets)].filter((target) => !target.matches(still));
  let isIdle = pressable.length > 0;
  for (const target of pressable) {
    const before = now();
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }));
    // Some scroll first.
    if (isIdle && target === pressable.at(-1)) await expect.poll(now).not.toBe(before);
    else await new Promise(requestAnimationFrame);
    if (now() !== before) isIdle = false;
    overlays.closeAll();
  }
  page.close();
  root.unmount();
  element.remove();
  const isExpected = (told: unknown) => told instanceof Error && expected.test(told.message);
  expect(report.mock.calls.filter((call) => !call.some(isExpected))).toEqual([]);
});
