import { flushSync } from 'react-dom';
import { StandalonePage } from '../src/engine/pages/testing';
import type { JsonMap } from '../src/records/codecs';
import { openApp } from './app';
import {
  createBoundSamplePriceParameters,
  createBoundTextNodes,
  createForm,
  createProductCards,
  createProductNodesWithPointsTotal,
  createTextNodes,
  loadExampleNodesOfBasicComponents,
} from './documents';
import { renderThousandCards, renderThousandHtmlCards, scrollToEndAndMeasureMs } from './lists';
import {
  compareTimes,
  createPageJson,
  createScopeThatThrowsReportedErrors,
  forceLayout,
  loadAllComponents,
  measureDurationMs,
  measureHtmlParseAndLayoutMs,
  measureMedianRunTimeRatio,
  measurePageDrawing,
  render,
  waitForElement,
} from './measure';
import { renderHtmlProductList, renderProductList, scrollToEnd, waitUntilFrameDrawnAfterNext } from './productList';
import { measureTrayToDialogOpeningTimeRatio } from './tray';

/**
 * The benchmarks that run in the browser. Each returns a ratio: the app's time divided by the time of hand-written code
 * with the same result.
 */
const benchmarks: Readonly<Record<string, () => Promise<number>>> = {
  rows: () => measureDrawing(createProductCards(300)),
  prices: () => measureDrawing(createProductCards(300, createBoundSamplePriceParameters)),
  texts: () => measureDrawing(createTextNodes(2000)),
  change: () => measureStateChanges(2000),
  'change-20000': () => measureStateChanges(20000),
  gallery: async () => {
    await loadAllComponents();
    return measureDrawing(await loadExampleNodesOfBasicComponents());
  },
  open: measurePageOpening,
  partial: measureNodeReplacement,
  plus: () => measurePlusTaps(300),
  'plus-3000': () => measurePlusTaps(3000),
  key: () => measureTyping(40),
  'key-1': () => measureTyping(1),
  sheet: measureTrayToDialogOpeningTimeRatio,
};

/** The functions that `run.mjs` calls in the browser. */
const bench = {
  names: Object.keys(benchmarks),
  run: (name: string) => benchmarks[name]?.(),
  measureRowsDrawing: () => measurePageDrawing(createPageJson(createProductCards(300))),
  measureHtmlParseAndLayoutMs,
  renderThousandCards,
  renderThousandHtmlCards,
  scrollToEndAndMeasureMs,
  renderProductList,
  renderHtmlProductList,
  scrollToEnd,
  waitUntilFrameDrawnAfterNext,
};
Object.assign(globalThis, { bench });

/** Measures the time from a page's JSON text to its finished layout, relative to plain HTML with the same elements. */
function measureDrawing(body: readonly unknown[]): Promise<number> {
  const text = createPageJson(body);
  const { html } = measurePageDrawing(text);
  return compareTimes(
    () => measurePageDrawing(text).durationMs,
    () => measureHtmlParseAndLayoutMs(html),
  );
}

/**
 * Measures how long the app takes to change single entries of the page's state and the texts bound to them, relative to
 * setting the same texts directly in the DOM.
 */
async function measureStateChanges(count: number): Promise<number> {
  const page = JSON.parse(createPageJson(createBoundTextNodes(count)));
  const scope = createScopeThatThrowsReportedErrors();
  const { element, remove } = render(<StandalonePage document={page} scope={scope} />);
  await waitForElement(element, `[data-testid="line-${count - 1}"]`);
  const lines = [...element.querySelectorAll('[data-testid^="line-"]')]
    .slice(0, 5)
    .map((line, index) => ({ path: `line-${index}`, element: line }));
  const state = scope.states.findOrCreateDeclaredState('bench');
  let round = 0;
  const changeState = () => {
    for (const line of lines) {
      flushSync(() => state?.set(line.path, `Changed ${round++}`));
      forceLayout(line.element);
    }
  };
  const changeElements = () => {
    for (const line of lines) {
      line.element.textContent = `By hand ${round++}`;
      forceLayout(line.element);
    }
  };
  const result = await measureMedianRunTimeRatio(changeState, changeElements);
  remove();
  return result;
}

/**
 * Measures how long it takes to type into a form field that is bound to the page's state, relative to setting the value
 * of a plain input.
 */
async function measureTyping(count: number): Promise<number> {
  await loadAllComponents();
  const page = { type: 'page', body: [createForm(count)] };
  const { element, remove } = render(<StandalonePage document={page} scope={createScopeThatThrowsReportedErrors()} />);
  const input = (await waitForElement(element, `[data-testid="field ${count - 1}"] input`)) as HTMLInputElement;
  const plainHtml = document.body.appendChild(element.cloneNode(true)) as HTMLElement;
  const plainInput = [...plainHtml.querySelectorAll('input')].at(-1) as HTMLInputElement;
  const texts = Array.from({ length: 200 }, (_, index) => String(10 ** 6 + index));
  const typeInApp = () => {
    for (const text of texts) {
      input.value = text;
      input.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }));
      forceLayout(input);
    }
  };
  const typeInPlainInput = () => {
    for (const text of texts) {
      plainInput.value = text;
      forceLayout(plainInput);
    }
  };
  const result = await measureMedianRunTimeRatio(typeInApp, typeInPlainInput);
  plainHtml.remove();
  remove();
  return result;
}

/**
 * Measures the time from a tap on a plus button in a product list until the new total is on the page, relative to
 * setting the same texts directly in the DOM.
 */
async function measurePlusTaps(count: number): Promise<number> {
  const { products, total, remove } = await renderProducts(count);
  checkThatTapChangesTotal(products[0]?.plus, total);
  let round = 0;
  const tapPlusButtons = () => {
    for (const { plus } of products) {
      flushSync(() => plus.click());
      forceLayout(total);
    }
  };
  const changeElements = () => {
    for (const { field } of products) {
      field.value = String(round++ % 1000);
      total.textContent = String(round);
      forceLayout(total);
    }
  };
  const result = await measureMedianRunTimeRatio(tapPlusButtons, changeElements);
  remove();
  return result;
}

/**
 * Renders a list of products, and a text with the total of their points. Returns the text, and the controls of the
 * first five products.
 */
async function renderProducts(count: number) {
  await loadAllComponents();
  const productsProviderData = { enablePoints: true, maxPoints: 1e9 };
  const page = {
    ...JSON.parse(createPageJson(createProductNodesWithPointsTotal(count))),
    productsProviderData,
  };
  const { element, remove } = render(<StandalonePage document={page} scope={createScopeThatThrowsReportedErrors()} />);
  const waitFor = (name: string) => waitForElement(element, `[data-testid="${name}"]`);
  await waitFor(`product-${count - 1}`);
  const products = await Promise.all(
    Array.from({ length: 5 }, async (_, index) => ({
      plus: await waitFor(`product-${index}_quantifier_plus`),
      field: (await waitFor(`product-${index}_quantifier_input`)) as HTMLInputElement,
    })),
  );
  return { products, total: await waitFor('total'), remove };
}

/**
 * Taps a plus button, and throws an error if the total doesn't change from 0 to 1. Without this check, the benchmark
 * would also measure taps that have no effect. The product keeps the amount 1, which doesn't matter for the benchmark.
 */
function checkThatTapChangesTotal(plus: HTMLElement | undefined, total: HTMLElement): void {
  flushSync(() => plus?.click());
  if (total.textContent !== '1') throw new Error(`A tap on plus has led to a total of ${total.textContent}.`);
}

/**
 * Measures the time from a tap until the next page is laid out, relative to inserting the same page as plain HTML.
 * Neither time includes waiting for a response.
 */
async function measurePageOpening(): Promise<number> {
  const list = createProductCards(30);
  const button = {
    type: 'button',
    key: 'open',
    parameters: { text: 'Open', onTap: { type: 'navigation', url: '/list' } },
  };
  const { app, element, close } = await openApp({ '/start': [button], '/list': list }, '/start');
  const { html } = measurePageDrawing(createPageJson(list));
  const measureOpeningInApp = async () => {
    const tap = await waitForElement(element, '[data-testid="open"] button, button[data-testid="open"]');
    const start = performance.now();
    tap.click();
    forceLayout(await waitForElement(element, 'section:last-of-type [data-testid="row 29"]'));
    const durationMs = performance.now() - start;
    // Goes back to the first page for the next measurement, without waiting for the end of the animation.
    app.navigation.closeTop();
    app.pages.endTransition();
    return durationMs;
  };
  const measureAddingHtml = async () => {
    const answer = new Response(html);
    const start = performance.now();
    const layer = document.createElement('section');
    layer.innerHTML = await answer.text();
    element.append(layer);
    forceLayout(layer);
    const durationMs = performance.now() - start;
    layer.remove();
    return durationMs;
  };
  const result = await compareTimes(measureOpeningInApp, measureAddingHtml);
  close();
  return result;
}

/**
 * Measures how long the app takes to replace one of 300 cards with a newer version, relative to changing only the text
 * of the card directly in the DOM.
 */
async function measureNodeReplacement(): Promise<number> {
  const { cards, element, replaceCard, close } = await openCards(300);
  // The text is changed in a copy of the page, because React expects that only React changes the original.
  const plainHtml = document.body.appendChild(document.createElement('div'));
  plainHtml.innerHTML = element.innerHTML;
  const findProductName = (root: Element) => root.querySelector('[data-testid="row 150"] span') as Element;
  const json = JSON.stringify(cards[150]);
  let round = 1000;
  const measureReplacement = () => {
    const newerJson = json.replace(/water \d+/, `water ${round++}`);
    return measureDurationMs(() => {
      flushSync(() => replaceCard('row 150', JSON.parse(newerJson)));
      forceLayout(findProductName(element));
    });
  };
  const measureTextChange = () =>
    measureDurationMs(() => {
      findProductName(plainHtml).textContent = `Sparkling water ${round++}`;
      forceLayout(findProductName(plainHtml));
    });
  const result = await compareTimes(measureReplacement, measureTextChange);
  plainHtml.remove();
  close();
  return result;
}

/**
 * Opens the app with a page of cards, and waits until all cards are drawn. The key of each card is also its `nodeId`.
 */
async function openCards(count: number) {
  const cards = createProductCards(count).map(({ parameters, ...card }) => ({
    ...card,
    parameters: { ...parameters, nodeId: card.key },
  }));
  const { app, element, close } = await openApp({ '/start': cards }, '/start');
  await waitForElement(element, '[data-testid="row 0"]');
  const content = app.pages.topPage?.content;
  // The app draws the lower cards only when the shopper scrolls near them. Scrolling to a percentage makes the app draw
  // all cards, because the app then has to know the height of the whole page.
  content?.scrollTo({ scrollExtentPercentage: 0, widgetKey: undefined });
  await waitForElement(element, `[data-testid="row ${count - 1}"]`);
  const replaceCard = (targetNodeId: string, widget: JsonMap) => content?.replaceNodes([{ targetNodeId, widget }]);
  return { cards, element, replaceCard, close };
}
