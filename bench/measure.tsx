import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createRegistryWithFirstPageLoaded } from '../src/components/registry';
import { ThemeScope } from '../src/design/ThemeScope';
import { builtInTheme } from '../src/design/theme';
import type { NodeScope } from '../src/engine/nodes/scope';
import { LonelyPage, lonelyScope } from '../src/engine/pages/testing';

const components = createRegistryWithFirstPageLoaded();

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

/** A page's document. One that starts at some place is drawn in one go; others are drawn as the scroll comes near. */
export function pageText(body: readonly unknown[]): string {
  return JSON.stringify({ type: 'page', initialScrollPosition: { scrollExtentPercentage: 0 }, body });
}

/** From a page's JSON text to its finished layout, in milliseconds, and what was drawn. */
export function drawPage(text: string): { readonly taken: number; readonly html: string } {
  const scope = newScope();
  const start = performance.now();
  const { element, remove } = show(<LonelyPage document={JSON.parse(text)} scope={scope} />);
  layOut(element);
  const taken = performance.now() - start;
  const html = element.innerHTML;
  remove();
  return { taken, html };
}

/** The same for the browser alone. */
export function writeHtml(html: string): number {
  const element = document.body.appendChild(document.createElement('div'));
  const taken = time(() => {
    element.innerHTML = html;
    layOut(element);
  });
  element.remove();
  return taken;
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

/** So long a ratio is measured, in milliseconds, and so often at least. */
const enough = 1000;
const fewest = 9;

/**
 * How many times as long `app` takes as `browser`: both run in turn, so that a busy machine slows both, and the median
 * of all pairs counts.
 */
export async function ratio(
  app: () => number | Promise<number>,
  browser: () => number | Promise<number>,
): Promise<number> {
  const pairs: number[] = [];
  const end = performance.now() + enough;
  // The first ones run code that the browser has not compiled yet.
  for (let run = -3; run < fewest || performance.now() < end; run++) {
    const pair = (await rested(app)) / (await rested(browser));
    if (run >= 0) pairs.push(pair);
  }
  pairs.sort((a, b) => a - b);
  return pairs[pairs.length >> 1] ?? Number.NaN;
}

/** Each begins with a task of its own. What runs right after another finds the browser's work half done. */
async function rested(run: () => number | Promise<number>): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve));
  return run();
}

/** The first element that the selector finds, as soon as there is one. */
export function appearing(element: Element, selector: string): Promise<HTMLElement> {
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
