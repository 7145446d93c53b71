import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { createRegistryWithFirstPageLoaded } from '../src/components/registry';
import { ThemeScope } from '../src/design/ThemeScope';
import { builtInTheme } from '../src/design/theme';
import type { NodeScope } from '../src/engine/nodes/nodeScope';
import { createStandaloneScope, StandalonePage } from '../src/engine/pages/testing';

const components = createRegistryWithFirstPageLoaded();

/** Loads the code of all components, so that no measurement includes loading. */
export async function loadAllComponents(): Promise<void> {
  await Promise.all(components.types.map((type) => components.loadIfNotLoaded(type)?.loaded));
}

export function createScopeThatThrowsReportedErrors(): NodeScope {
  return createStandaloneScope({
    components,
    report: ({ type, error }) => {
      throw new Error(`"${type}" can't be shown.`, { cause: error });
    },
  });
}

/**
 * Returns the JSON text of a page that the app draws as a whole. Usually, the app draws the lower parts of a page only
 * when the shopper scrolls near them. With an initial scroll position, even 0, it draws all parts at once.
 */
export function createPageJson(body: readonly unknown[]): string {
  return JSON.stringify({ type: 'page', initialScrollPosition: { scrollExtentPercentage: 0 }, body });
}

/** Draws a page from its JSON text. Returns the milliseconds until its layout was finished, and its HTML. */
export function measurePageDrawing(text: string): { readonly durationMs: number; readonly html: string } {
  const scope = createScopeThatThrowsReportedErrors();
  const start = performance.now();
  const { element, remove } = render(<StandalonePage document={JSON.parse(text)} scope={scope} />);
  forceLayout(element);
  const durationMs = performance.now() - start;
  const html = element.innerHTML;
  remove();
  return { durationMs, html };
}

/** Returns how many milliseconds the browser needs to lay out this HTML. */
export function measureHtmlParseAndLayoutMs(html: string): number {
  const element = document.body.appendChild(document.createElement('div'));
  const durationMs = measureDurationMs(() => {
    element.innerHTML = html;
    forceLayout(element);
  });
  element.remove();
  return durationMs;
}

/** Renders React content into a new element of the document. */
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

/** Makes the browser calculate styles and layout now. */
export function forceLayout(element: Element): void {
  element.getBoundingClientRect();
}

export function measureDurationMs(run: () => void): number {
  const start = performance.now();
  run();
  return performance.now() - start;
}

/** Each comparison takes at least this long, and measures at least `minPairs` pairs of durations. */
const minDurationMs = 1000;
const minPairs = 9;

/**
 * Returns the ratio of two durations: the result of `measureApp` divided by that of `measureBrowser`. The two run
 * alternately, so that a busy machine slows both. The result is the median of all pairs.
 */
export async function compareTimes(
  measureApp: () => number | Promise<number>,
  measureBrowser: () => number | Promise<number>,
): Promise<number> {
  const ratios: number[] = [];
  const end = performance.now() + minDurationMs;
  // The first three pairs are ignored, because the browser has not compiled the code yet.
  for (let run = -3; run < minPairs || performance.now() < end; run++) {
    const ratio = (await runInNewTask(measureApp)) / (await runInNewTask(measureBrowser));
    if (run >= 0) ratios.push(ratio);
  }
  ratios.sort((a, b) => a - b);
  return ratios[Math.floor(ratios.length / 2)] ?? Number.NaN;
}

/** Returns how long the app takes to do something, relative to hand-written code with the same result. */
export function measureMedianRunTimeRatio(runInApp: () => void, runByHand: () => void): Promise<number> {
  return compareTimes(
    () => measureDurationMs(runInApp),
    () => measureDurationMs(runByHand),
  );
}

/** Runs a measurement in a new task, so that its time doesn't include pending work of the previous measurement. */
async function runInNewTask(run: () => number | Promise<number>): Promise<number> {
  await new Promise((resolve) => setTimeout(resolve));
  return run();
}

/** Waits until an element matches the selector, and returns the first one. */
export function waitForElement(element: Element, selector: string): Promise<HTMLElement> {
  return new Promise((resolve) => {
    const resolveIfFound = () => {
      const found = element.querySelector<HTMLElement>(selector);
      if (!found) return;
      observer.disconnect();
      resolve(found);
    };
    const observer = new MutationObserver(resolveIfFound);
    observer.observe(element, { childList: true, subtree: true });
    resolveIfFound();
  });
}
