import { type ReactNode, useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { inject, vi } from 'vitest';
import { components } from '../components/testing';
import { ThemeScope } from '../design/ThemeScope';
import { builtInTheme } from '../design/theme';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { CallQueue } from '../engine/actions/callQueue';
import { type ActionResult, unansweredResult } from '../engine/actions/response';
import { Overlays } from '../engine/overlays/Overlays';
import { PageController } from '../engine/pages/PageController';
import { PageHost } from '../engine/pages/PageHost';
import { CauseChain } from '../engine/state/causeChain';
import { createNetwork, type Network } from '../network/network';
import { appInfo } from '../platform/appInfo';
import { readValuesIdentifyingShopperAndStore } from '../platform/settings';
import { delay, timeLimits } from '../platform/timeLimits';
import { applyCallResult } from '../services/actions/applyCallResult';
import { testApp } from '../services/testing';
import { OpenPages } from './openPages';

declare module 'vitest' {
  interface ProvidedContext {
    /** `npm run search` provides other seeds. */
    seeds?: readonly number[];
  }
}

/** The seeds for tests that play random shoppers. */
export const seeds = inject('seeds') ?? [1, 2, 3, 4];

export async function loseResponse(): Promise<ActionResult> {
  await delay(10_000);
  return unansweredResult;
}

function AllPages({ pages }: { pages: OpenPages }): ReactNode {
  const drawnPages = useSyncExternalStore(pages.subscribe, pages.drawnPages);
  return drawnPages.map(({ page, controller, overlays }) => (
    <section key={page.id}>
      <Overlays overlays={overlays}>
        <PageHost controller={controller} />
      </Overlays>
    </section>
  ));
}

/** A request as the backend receives it. */
export interface TestRequest {
  /** The path of the URL, such as "/cart/add". */
  readonly path: string;
  /** The route of the page that has sent the request, as named in the request's header. */
  readonly page: string;
  readonly parameters: Readonly<Record<string, string>>;
}

export interface TestResponse {
  readonly status?: number;
  /** The status in the JSON of the response. It can differ from the HTTP status, which is the default. */
  readonly responseCode?: number;
  readonly render?: readonly object[];
  readonly action?: object;
}

/** Opens a shop with the app's real network code. If `serve` returns nothing, the request gets no response. */
export async function openTestShopBehindNetwork(serve: (visit: TestRequest) => Promise<TestResponse | undefined>) {
  const app = await testApp();
  const { device, navigation, report } = app;
  const host = 'https://shop.example';
  const routes = ['/home', '/product', '/cart'].map(
    (path) => [path, { path, url: host + path, isPrivate: false }] as const,
  );
  await device.documents.routes.put(new Map(routes));
  const settings = { configurationUrl: host, authorizationServerUrl: host, trustedHosts: [], timeoutMs: 10_000 };
  const { request } = createNetwork({
    fetch: async (address, { headers, body } = {}) => {
      const { pathname, searchParams } = new URL(String(address));
      const parameters = Object.fromEntries([...searchParams, ...((body as URLSearchParams | undefined) ?? [])]);
      const page = new Headers(headers).get('x-current-page') ?? '';
      const response = await serve({ path: pathname, page, parameters });
      if (response) return createResponse(response);
      await delay(9000);
      throw new LostResponse();
    },
    device,
    app: appInfo,
    pageInfo: (from = navigation.currentPage?.path) => ({ current: from }),
    settings: () => settings,
    extraHeaders: async () => ({}),
    renewSession: async () => false,
    track: app.track,
    addTemplates: () => {},
    onNewVersion: () => {},
    report: (error) => error instanceof LostResponse || report(error),
  });
  return renderShop(app, request);
}

class LostResponse extends Error {}

/** Creates a response that can be read at once. Reading a `Response` of the browser takes real time. */
function createResponse({ status = 200, ...document }: TestResponse): Response {
  const headers = new Headers({ 'content-type': 'application/json' });
  const arrayBuffer = async () => new TextEncoder().encode(JSON.stringify(document)).buffer;
  return { url: '', type: 'basic', status, headers, arrayBuffer } as Response;
}

/** Opens a shop in which `request` plays the backend. Only the pages, dialogs and trays of the app are drawn. */
export async function openTestShop(request: Network['request']) {
  return renderShop(await testApp(), request);
}

async function renderShop(app: Awaited<ReturnType<typeof testApp>>, request: Network['request']) {
  app.network.request.mockImplementation(request);
  const queue = new CallQueue(app.dispatcher.dispatch, app.report, () =>
    readValuesIdentifyingShopperAndStore(app.device.store),
  );
  const endedCalls: string[] = [];
  const pages = new OpenPages(
    app.navigation,
    ({ id, path, parameters }) =>
      new PageController({
        ...{ id, path, parameters, components, queue, templates: [], states: app.engine.states },
        showOverlay: (overlay) => app.navigation.openOverlay(overlay, id),
        layer: app.navigation.createLayerHandle(id),
        report: ({ error }) => app.report(error),
        applyResultBeyondPage(result, call) {
          endedCalls.push(call.url);
          return applyCallResult({ result, call, page: id }, app);
        },
        createErrorPage: () => ({ body: [] }),
        showAlert: () => {},
        loadPlaceholder: async () => undefined,
        measure: () => () => {},
      }),
  );
  app.runOnPage.mockImplementation(
    (action) => void pages.topPage?.runCallInQueue(createActionCallFromItem(action, app.engine.states)),
  );
  const element = document.body.appendChild(document.createElement('div'));
  for (const type of ['click', 'input']) element.addEventListener(type, CauseChain.startAtUserInput, { capture: true });
  const root = createRoot(element);
  flushSync(() =>
    root.render(
      <ThemeScope theme={builtInTheme}>
        {/* Motions take real time. */}
        <style>{'* { transition: none !important; animation: none !important }'}</style>
        <AllPages pages={pages} />
      </ThemeScope>,
    ),
  );
  const go = (path: string, parameters: TestRequest['parameters'] = {}) => {
    app.navigation.openPageUnlessJustOpened({ path, address: path, parameters });
    pages.endTransition();
  };
  go('/home');
  return {
    ...app,
    pages,
    /** The URLs of all calls that have ended, whether they were successful or not. */
    endedCalls,
    go,
    back() {
      const [below] = app.navigation.pagesInStack;
      if (below) app.navigation.updatePage(below.id, { valid: false });
      app.navigation.closeTop();
      pages.endTransition();
    },
    /** Finds elements on the top page. */
    all: <E extends HTMLElement>(selector: string) => [
      ...element.querySelectorAll<E>(`section:last-of-type ${selector}`),
    ],
    close() {
      root.unmount();
      element.remove();
    },
  };
}

export type Screen = Awaited<ReturnType<typeof openTestShop>>;

/**
 * Advances the fake timers, and waits until React has rendered. The time advances in steps of half the time limit for
 * loading code, so that the code arrives before that limit.
 */
export async function advanceTime(milliseconds: number): Promise<void> {
  for (let left = milliseconds; left >= 0; left -= timeLimits.code / 2) {
    await vi.advanceTimersByTimeAsync(Math.min(left, timeLimits.code / 2));
    await vi.dynamicImportSettled();
  }
  await new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = resolve;
    port2.postMessage(undefined);
  });
}

export function textNode(key: string, words: string) {
  return { type: 'text', key, parameters: { text: words } };
}

export function buttonNode(key: string, onTap: object) {
  return { type: 'button', key, parameters: { text: key, onTap } };
}
