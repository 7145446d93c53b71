import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createRegistryWithFirstPageLoaded } from '../src/components/registry';
import { ThemeScope } from '../src/design/ThemeScope';
import { builtInTheme } from '../src/design/theme';
import type { NodeScope } from '../src/engine/nodes/nodeScope';
import { createStandaloneScope, StandalonePage } from '../src/engine/pages/testing';

const components = createRegistryWithFirstPageLoaded();

/** Pages wait for the parts that they need; here all are there before the clock starts. */
export async function loadAllComponents(): Promise<void> {
  await Promise.all(components.types.map((type) => components.load(type)));
}

export function createScope(): NodeScope {
  return createStandaloneScope({
    components,
    report: ({ type, error }) => {
      throw new Error(`"${type}" can't be shown.`, { cause: error });
    },
  });
}

/** A page's document. One that starts at some place is drawn in one go; others are drawn as the scroll comes near. */
export function createPageJson(body: readonly unknown[]): string {
  return JSON.stringify({ type: 'page', initialScrollPosition: { scrollExtentPercentage: 0 }, body });
}

/** From a page's JSON text to its finished layout, in milliseconds, and what was drawn. */
export function measurePageDrawing(text: string): { readonly taken: number; readonly html: string } {
  const scope = createScope();
  const start = performance.now();
  const { element, remove } = render(<StandalonePage document={JSON.parse(text)} scope={scope} />);
  forceLayout(element);
  const taken = performance.now() - start;
  const html = element.innerHTML;
  remove();
  return { taken, html };
}

/** The same for the browser alone. */
export function measureHtmlLayout(html: string): number {
  const element = document.body.appendChild(document.createElement('div'));
  const taken = measureTime(() => {
    element.innerHTML = html;
    forceLayout(element);
  });
  element.remove();
  return taken;
}

/** Draws into a new element of the page. */
export function render(content: ReactNode): { element: HTMLElement; remove: () => void } {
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
export function forceLayout(element: Element): void {
  element.getBoundingClientRect();
}

export function measureTime(run: () => void): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

/** So long a ratio is measured, in milliseconds, and so often at least. */
const minDurationMs = 1000;
const minPairs = 9;

/**
 * How many times as long `measureApp` takes as `measureBrowser`: both run in turn, so that a busy machine slows both, and the median
 * of all pairs counts.
 */
export async function medianTimeRatio(
  measureApp: () => number | Promise<number>,
  measureBrowser: () => number | Promise<number>,
): Promise<number> {
  const pairs: number[] = [];
  const end = performance.now() + minDurationMs;
  // The first ones run code that the browser has not compiled yet.
  for (let run = -3; run < minPairs || performance.now() < end; run++) {
    const pair = (await runInNewTask(measureApp)) / (await runInNewTask(measureBrowser));
    if (run >= 0) pairs.push(pair);
  }
  pairs.sort((a, b) => a - b);
  return pairs[pairs.length >> 1] ?? Number.NaN;
}

/** Each begins with a task of its own. What runs right after another finds the browser's work half done. */
async function runInNewTask(run: () => number | Promise<number>): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve));
  return run();
}

/** The first element that the selector finds, as soon as there is one. */
export function waitForElement(element: Element, selector: string): Promise<HTMLElement> {
  return new Promise((resolve) => {
    const look = () => {
      const found = element.querySelector<HTMLElement>(selector);
      if (found) resolve(found);
      if (found) observer.disconnect();
    };
    const observer = new MutationObserver(look);
    observer.observe(element, { childList: true, subtree: true });
    look();
  });
}
