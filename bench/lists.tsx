import { StandalonePage } from '../src/engine/pages/testing';
import { createProductCards } from './documents';
import {
  createPageJson,
  createScopeThatThrowsReportedErrors,
  loadAllComponents,
  measurePageDrawing,
  render,
} from './measure';

const cards = createProductCards(1000);

/** Shows a list of 1000 cards in the app. */
export async function renderThousandCards(): Promise<void> {
  await loadAllComponents();
  render(<StandalonePage document={{ type: 'page', body: cards }} scope={createScopeThatThrowsReportedErrors()} />);
}

/** Shows the same list as `renderThousandCards`, but as plain HTML without the app's code. */
export async function renderThousandHtmlCards(): Promise<void> {
  await loadAllComponents();
  const { html } = measurePageDrawing(createPageJson(cards));
  document.body.appendChild(document.createElement('div')).innerHTML = html;
}

/** Scrolls the list to its end, by the height of three cards per frame, and returns the duration in milliseconds. */
export async function scrollToEndAndMeasureMs(): Promise<number> {
  const scroller = document.querySelector('main') as HTMLElement;
  const isLastCardDrawn = () => scroller.querySelector(`[data-testid="${cards.at(-1)?.key}"]`) !== null;
  const isAtEnd = () => scroller.scrollTop + scroller.clientHeight > scroller.scrollHeight - 2;
  const start = performance.now();
  while (!isAtEnd() || !isLastCardDrawn()) {
    scroller.scrollTop += 360;
    await new Promise(requestAnimationFrame);
  }
  return performance.now() - start;
}
