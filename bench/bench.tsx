import { flushSync } from 'react-dom';
import type { Examples } from '../sample-backend/nodes';
import { PageView } from '../src/engine/pages/PageView';
import type { JsonMap } from '../src/records/kinds';
import { openApp } from './app';
import { layOut, loadAll, newScope, ratio, show, time } from './measure';

type Case = () => Promise<number>;

/** Each case gives the ratio to what the browser needs for the same by itself. */
const cases: Readonly<Record<string, Case>> = {
  rows: () => drawing(() => productRows(300)),
  texts: () => drawing(() => texts(2000)),
  change: () => changing(2000),
  'change-20000': () => changing(20000),
  gallery: async () => {
    await loadAll();
    const body = await examples();
    return drawing(() => body);
  },
  open: opening,
  partial: replacing,
};

declare global {
  var bench: { names: string[]; run: (name: string) => Promise<number> };
}
globalThis.bench = { names: Object.keys(cases), run: (name) => cases[name]?.() ?? Promise.reject(new Error(name)) };

/** From a page's JSON text to its finished layout, against the same elements from an HTML string. */
function drawing(body: () => unknown[]): Promise<number> {
  // A page that starts further down is drawn in one go. Others draw the first screen first, with pauses for touches.
  const json = JSON.stringify({ type: 'page', initialScrollPosition: { scrollExtentPercentage: 0 }, body: body() });
  let html = '';
  return ratio(
    () => {
      const scope = newScope();
      let shown: ReturnType<typeof show> | undefined;
      const taken = time(() => {
        shown = show(<PageView document={JSON.parse(json)} scope={scope} />);
        layOut(shown.element);
      });
      html = shown?.element.innerHTML ?? '';
      shown?.remove();
      return taken;
    },
    () => {
      const element = document.createElement('div');
      document.body.append(element);
      const taken = time(() => {
        element.innerHTML = html;
        layOut(element);
      });
      element.remove();
      return taken;
    },
    40,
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
  const { element, remove } = show(<PageView document={{ type: 'page', body }} scope={scope} />);
  const find = (index: number) => element.querySelector(`[data-testid="line-${index}"]`);
  while (!find(count - 1)) await nextTask();
  const lines = Array.from({ length: 20 }, (_, index) => ({ path: `line-${index}`, element: find(index) as Element }));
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

/** From a tap to the next page's finished layout, its answer being at hand, against drawing that page alone. */
async function opening(): Promise<number> {
  const list = { type: 'page', body: productRows(30) };
  const button = {
    type: 'button',
    key: 'open',
    parameters: { text: 'Open', onTap: { type: 'navigation', url: '/list' } },
  };
  const { app, element, close } = await openApp(
    { '/start': { type: 'page', body: [button] }, '/list': list },
    '/start',
  );
  const text = JSON.stringify(list);
  const result = await ratio(
    async () => {
      const tap = await appearing(element, '[data-testid="open"] button, button[data-testid="open"]');
      const start = performance.now();
      tap.click();
      layOut(await appearing(element, 'section:last-of-type [data-testid="row 29"]'));
      const taken = performance.now() - start;
      app.navigation.back();
      app.pages.arrived();
      return taken;
    },
    () => {
      const scope = newScope();
      let shown: ReturnType<typeof show> | undefined;
      const taken = time(() => {
        shown = show(<PageView document={JSON.parse(text)} scope={scope} />);
        layOut(shown.element);
      });
      shown?.remove();
      return taken;
    },
  );
  close();
  return result;
}

/** A newer card takes the place of one among 300, against putting its HTML there. */
async function replacing(): Promise<number> {
  const cards = productRows(300).map(({ type, key, parameters }, index) => ({
    type,
    key,
    parameters: { ...parameters, nodeId: `card ${index}` },
  }));
  const { app, element, close } = await openApp({ '/start': { type: 'page', body: cards } }, '/start');
  await appearing(element, '[data-testid="row 299"]');
  const byHand = document.createElement('div');
  byHand.innerHTML = element.innerHTML;
  document.body.append(byHand);
  const cardAt = (root: Element) => root.querySelector('[data-testid="row 150"]') as Element;
  const json = JSON.stringify(cards[150]);
  const html = cardAt(byHand).outerHTML;
  const anew = (text: string) => text.replace(/water \d+/, `water ${round++}`);
  let round = 1000;
  const result = await ratio(
    () =>
      time(() => {
        const widget = JSON.parse(anew(json));
        flushSync(() => app.pages.top?.content.replace([{ targetNodeId: 'card 150', widget }]));
        layOut(cardAt(element));
      }),
    () =>
      time(() => {
        cardAt(byHand).outerHTML = anew(html);
        layOut(cardAt(byHand));
      }),
  );
  byHand.remove();
  close();
  return result;
}

/** The first element that the selector finds, as soon as there is one. */
function appearing(element: Element, selector: string): Promise<HTMLElement> {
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

/** Runs after what React has put off, without the pause that a timer would add. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve();
    port2.postMessage(undefined);
  });
}

function productRows(count: number): { type: string; key: string; parameters: JsonMap }[] {
  const picture = 'base64;PHN2ZyB4bWxucz0iaHR0cDovL3d3dy53My5vcmcvMjAwMC9zdmciIHdpZHRoPSI4IiBoZWlnaHQ9IjgiLz4=';
  return Array.from({ length: count }, (_, index) => ({
    type: 'card',
    key: `row ${index}`,
    parameters: {
      child: {
        type: 'row',
        parameters: {
          children: [
            { type: 'image', parameters: { path: picture, width: 72, height: 72 } },
            {
              type: 'expanded',
              parameters: {
                child: {
                  type: 'column',
                  parameters: {
                    crossAxisAlignment: 'start',
                    children: [
                      { type: 'text', parameters: { text: `Sparkling water ${index}` } },
                      { type: 'text', parameters: { text: `$${index}.50`, fontWeight: 'qx-font-weight-semibold' } },
                    ],
                  },
                },
              },
            },
            { type: 'button', parameters: { text: 'Add', size: 'small', onTap: { url: '/cart' } } },
          ],
        },
      },
    },
  }));
}

function texts(count: number): unknown[] {
  return Array.from({ length: count }, (_, index) => ({
    type: 'text',
    parameters: { text: `A plain line of text, number ${index}` },
  }));
}

/** The bodies of all example documents that lie beside the components of the first page. */
async function examples(): Promise<unknown[]> {
  const files = import.meta.glob<Examples>(
    '../src/components/{layout,text,buttons,pictures,cards,wrappers}/examples/*.ts',
    { eager: true, import: 'examples' },
  );
  return Object.values(files)
    .flatMap((examples) => Object.values(examples))
    .flatMap((example) => ('body' in example ? example.body : example));
}
