import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { lonelyScope } from '../src/components/lonelyScope';
import { createRegistry } from '../src/components/registry';
import { ThemeScope } from '../src/design/ThemeScope';
import { builtInTheme } from '../src/design/theme';
import type { NodeScope } from '../src/engine/nodes/scope';

const components = createRegistry();

/** Pages wait for the parts that they need; here all are there before the clock starts. */
export async function loadAll(): Promise<void> {
  await Promise.all(components.types.map((type) => components.load(type)));
}

export function newScope(): NodeScope {
  return lonelyScope({
    components,
    report: ({ type, error }) => {
      throw new Error(`"${type}" can't be shown.`, { cause: error });
    },
  });
}

/** Draws into a new element of the page. */
export function show(content: ReactNode): { element: HTMLElement; remove: () => void } {
  const element = document.createElement('div');
  document.body.append(element);
  const root = createRoot(element);
  flushSync(() => root.render(<ThemeScope theme={builtInTheme}>{content}</ThemeScope>));
  return {
    element,
    remove() {
      root.unmount();
      element.remove();
    },
  };
}

/** Has the browser finish styles and layout. */
export function layOut(element: Element): void {
  element.getBoundingClientRect();
}

export function time(run: () => void): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

/**
 * How many times as long `app` takes as `browser`: both run in turn, so that a busy machine slows both, and the median
 * of all pairs counts.
 */
export async function ratio(app: () => number | Promise<number>, browser: () => number, runs = 60): Promise<number> {
  const pairs: number[] = [];
  for (let run = -5; run < runs; run++) {
    const pair = (await app()) / browser();
    if (run >= 0) pairs.push(pair);
    await new Promise((resolve) => setTimeout(resolve));
  }
  pairs.sort((a, b) => a - b);
  return pairs[pairs.length >> 1] ?? Number.NaN;
}
