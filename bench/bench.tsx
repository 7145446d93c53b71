import { flushSync } from 'react-dom';
import { PageView } from '../src/engine/pages/PageView';
import { layOut, newScope, ratio, show, time } from './measure';

type Case = () => Promise<number>;

/** Each case gives the ratio to what the browser needs for the same by itself. */
const cases: Readonly<Record<string, Case>> = {
  rows: () => drawing(() => productRows(300)),
  texts: () => drawing(() => texts(2000)),
  change: () => changing(2000),
  'change on 20000': () => changing(20000),
  gallery: async () => {
    const body = await examples();
    return drawing(() => body);
  },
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

/** Runs after what React has put off, without the pause that a timer would add. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => resolve();
    port2.postMessage(undefined);
  });
}

function productRows(count: number): unknown[] {
  const picture = 'base64;PHN2ZyB4bWxucz0iaHR0cDovL3d3dy53My5vcmcvMjAwMC9zdmciIHdpZHRoPSI4IiBoZWlnaHQ9IjgiLz4=';
  return Array.from({ length: count }, (_, index) => ({
    type: 'card',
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
  const documents = import.meta.glob<{ body: unknown[] }>(
    '../src/components/{layout,text,buttons,pictures,cards,wrappers}/examples/*.json',
    { eager: true, import: 'default' },
  );
  return Object.values(documents).flatMap(({ body }) => body);
}
