import { flushSync } from 'react-dom';
import { LonelyPage } from '../src/engine/pages/testing';
import { openApp } from './app';
import { boundPrice, examples, productRows, texts } from './documents';
import { fling, showList } from './lists';
import { appearing, drawPage, layOut, loadAll, newScope, pageText, ratio, show, time, writeHtml } from './measure';
import { openingTray } from './sheet';
import { answerTo, showShop, writeShop } from './shop';

/** Each case gives the ratio to what a person would write for the browser by hand. */
const cases: Readonly<Record<string, () => Promise<number>>> = {
  rows: () => drawing(productRows(300)),
  prices: () => drawing(productRows(300, boundPrice)),
  texts: () => drawing(texts(2000)),
  change: () => changing(2000),
  'change-20000': () => changing(20000),
  gallery: async () => {
    await loadAll();
    return drawing(await examples());
  },
  open: opening,
  partial: replacing,
  plus: () => choosing(300),
  'plus-3000': () => choosing(3000),
  key: () => typing(40),
  'key-1': () => typing(1),
  sheet: openingTray,
};

/** What run.mjs asks for, in pages of the browser that it has just opened. */
const bench = {
  names: Object.keys(cases),
  run: (name: string) => cases[name]?.(),
  drawRows: () => drawPage(pageText(productRows(300))),
  writeHtml,
  showList,
  fling,
  showShop,
  writeShop,
  answerTo,
};
Object.assign(globalThis, { bench });

/** From a page's JSON text to its finished layout, against the same elements from an HTML string. */
function drawing(body: readonly unknown[]): Promise<number> {
  const text = pageText(body);
  const { html } = drawPage(text);
  return ratio(
    () => drawPage(text).taken,
    () => writeHtml(html),
  );
}

/** One state entry after the other changes on a page full of bound texts, against setting those texts by hand. */
async function changing(count: number): Promise<number> {
  const context = { id: 'bench', contextData: [] };
  const body = Array.from({ length: count }, (_, index) => ({
    type: 'text',
    key: `line-${index}`,
    parameters: { text: { value: `Line ${index}`, reactivePath: `line-${index}` }, context },
  }));
  const scope = newScope();
  const { element, remove } = show(<LonelyPage document={JSON.parse(pageText(body))} scope={scope} />);
  const find = (index: number) => element.querySelector(`[data-testid="line-${index}"]`);
  while (!find(count - 1)) await nextTask();
  const lines = Array.from({ length: 5 }, (_, index) => ({ path: `line-${index}`, element: find(index) as Element }));
  const state = scope.states.find('bench');
  let round = 0;
  const result = await ratio(
    () =>
      time(() => {
        for (const line of lines) {
          flushSync(() => state?.set(line.path, `Changed ${round++}`));
          layOut(line.element);
        }
      }),
    () =>
      time(() => {
        for (const line of lines) {
          line.element.textContent = `By hand ${round++}`;
          layOut(line.element);
        }
      }),
  );
  remove();
  return result;
}

/** Keystrokes in one field of a form, each bound to the page's state, against setting the same texts by hand. */
async function typing(count: number): Promise<number> {
  await loadAll();
  const children = Array.from({ length: count }, (_, index) => ({
    type: 'inputText',
    key: `field ${index}`,
    parameters: {
      label: `Field ${index}`,
      formId: `field-${index}`,
      initialValue: { value: '', reactivePath: `field-${index}` },
      context: { id: 'bench', contextData: [] },
      validators: [{ required: 'Empty' }, { '[^0-9]': 'Digits only' }],
    },
  }));
  const body = [{ type: 'form', parameters: { children } }];
  const { element, remove } = show(<LonelyPage document={{ type: 'page', body }} scope={newScope()} />);
  const input = (await appearing(element, `[data-testid="field ${count - 1}"] input`)) as HTMLInputElement;
  const byHand = document.body.appendChild(element.cloneNode(true)) as HTMLElement;
  const other = [...byHand.querySelectorAll('input')].at(-1) as HTMLInputElement;
  const texts = Array.from({ length: 200 }, (_, index) => String(10 ** 6 + index));
  const result = await ratio(
    () =>
      time(() => {
        for (const text of texts) {
          input.value = text;
          input.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }));
          layOut(input);
        }
      }),
    () =>
      time(() => {
        for (const text of texts) {
          other.value = text;
          layOut(other);
        }
      }),
  );
  byHand.remove();
  remove();
  return result;
}

/** One tap on plus after the other in a list of products, to the new totals, against setting the same texts by hand. */
async function choosing(count: number): Promise<number> {
  await loadAll();
  const rule = { field: 'points', replace: 'points', provider: 'productsProvider', widgetAttribute: 'text' };
  const total = { type: 'textViewTemplate', key: 'total', parameters: { text: '{{points}}', provideValues: [rule] } };
  const rows = Array.from({ length: count }, (_, index) => ({
    type: 'productProvider',
    key: `row-${index}`,
    parameters: {
      initialValues: { points: 1 },
      child: { type: 'quantity', key: `product-${index}`, parameters: { identifier: `product-${index}` } },
    },
  }));
  const productsProviderData = { enablePoints: true, maxPoints: 1e9 };
  const page = { ...JSON.parse(pageText([total, ...rows])), productsProviderData };
  const { element, remove } = show(<LonelyPage document={page} scope={newScope()} />);
  const find = (name: string) => element.querySelector<HTMLElement>(`[data-testid="${name}"]`) as HTMLElement;
  while (!find(`product-${count - 1}`)) await nextTask();
  const products = Array.from({ length: 5 }, (_, index) => ({
    plus: find(`product-${index}_quantifier_plus`),
    field: find(`product-${index}_quantifier_input`) as HTMLInputElement,
  }));
  const sum = find('total');
  flushSync(() => products[0]?.plus.click());
  if (sum.textContent !== '1') throw new Error(`A tap on plus has led to a total of ${sum.textContent}.`);
  let round = 0;
  const result = await ratio(
    () =>
      time(() => {
        for (const { plus } of products) {
          flushSync(() => plus.click());
          layOut(sum);
        }
      }),
    () =>
      time(() => {
        for (const { field } of products) {
          field.value = String(round++ % 1000);
          sum.textContent = String(round);
          layOut(sum);
        }
      }),
  );
  remove();
  return result;
}

/** From a tap to the next page's finished layout, its answer being at hand, against putting its HTML over the page. */
async function opening(): Promise<number> {
  const list = productRows(30);
  const button = {
    type: 'button',
    key: 'open',
    parameters: { text: 'Open', onTap: { type: 'navigation', url: '/list' } },
  };
  const { app, element, close } = await openApp({ '/start': [button], '/list': list }, '/start');
  const { html } = drawPage(pageText(list));
  const result = await ratio(
    async () => {
      const tap = await appearing(element, '[data-testid="open"] button, button[data-testid="open"]');
      const start = performance.now();
      tap.click();
      layOut(await appearing(element, 'section:last-of-type [data-testid="row 29"]'));
      const taken = performance.now() - start;
      app.navigation.closeTop();
      app.pages.arrived();
      return taken;
    },
    async () => {
      const answer = new Response(html);
      const start = performance.now();
      const layer = document.createElement('section');
      layer.innerHTML = await answer.text();
      element.append(layer);
      layOut(layer);
      const taken = performance.now() - start;
      layer.remove();
      return taken;
    },
  );
  close();
  return result;
}

/** A newer card takes the place of one among 300, against setting by hand the text that it changes. */
async function replacing(): Promise<number> {
  const cards = productRows(300).map(({ parameters, ...card }) => ({
    ...card,
    parameters: { ...parameters, nodeId: card.key },
  }));
  const { app, element, close } = await openApp({ '/start': cards }, '/start');
  await appearing(element, '[data-testid="row 0"]');
  app.pages.top?.content.scrollTo({ scrollExtentPercentage: 0, widgetKey: undefined });
  await appearing(element, '[data-testid="row 299"]');
  const byHand = document.body.appendChild(document.createElement('div'));
  byHand.innerHTML = element.innerHTML;
  const nameIn = (root: Element) => root.querySelector('[data-testid="row 150"] span') as Element;
  const json = JSON.stringify(cards[150]);
  let round = 1000;
  const result = await ratio(
    () => {
      const answer = json.replace(/water \d+/, `water ${round++}`);
      return time(() => {
        const widget = JSON.parse(answer);
        flushSync(() => app.pages.top?.content.replace([{ targetNodeId: 'row 150', widget }]));
        layOut(nameIn(element));
      });
    },
    () =>
      time(() => {
        nameIn(byHand).textContent = `Sparkling water ${round++}`;
        layOut(nameIn(byHand));
      }),
  );
  byHand.remove();
  close();
  return result;
}

/** Runs after what React has put off, without the pause that a timer would add. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve();
    port2.postMessage(undefined);
  });
}
