import { vi } from 'vitest';
import { type ActionCall, createActionCallFromItem } from '../engine/actions/actionCall';
import { type ActionResult, emptyResult } from '../engine/actions/response';
import type { NodeScope } from '../engine/nodes/nodeScope';
import { ContextDataStore } from '../engine/state/contextDataStore';
import { Listeners } from '../engine/state/listeners';
import { StateEngine } from '../engine/state/stateEngine';
import type { BackendCall } from '../network/network';
import { Route } from '../network/routes';
import { testDevice } from '../platform/testing';
import type { JsonMap } from '../records/codecs';
import { ActionDispatcher } from './actions/dispatcher';
import type { AppServices } from './appServices';
import { Messages } from './messages/messages';
import { Navigation } from './navigation/navigation';
import type { OutsideServices } from './outside/outsideServices';
import { Session } from './session/session';
import { AppLifecycle } from './start/appLifecycle';

/**
 * Loads these modules before the tests begin. Tests simulate the passing of time, so a timeout would be over before a
 * slow computer has loaded a module.
 */
const laterCode = import.meta.glob(['./appActions/*.ts', '!./appActions/*.test.ts', './messages/MessageDialog.tsx']);
await Promise.all(Object.values(laterCode).map((load) => load()));

/**
 * Creates an app without a screen. Its backend responds to each URL with the result in `responses`, or with an empty
 * result.
 */
export async function testApp(
  responses: Readonly<Record<string, Partial<ActionResult>>> = {},
  onResult?: (call: ActionCall, startedAt: Date) => void,
) {
  const states = new ContextDataStore();
  const navigation = new Navigation();
  const runOnPage = vi.fn();
  const device = testDevice({
    'persistent:language': 'en-US',
    'persistent:country': 'US',
    public_route: '/home',
    private_route: '/home',
    offline_route: '/local_offline',
  });
  const routes = ['/home', '/offer', '/product', '/cart'].map((path) => ({ path, url: `backend:${path}` }));
  await device.documents.routes.put(
    new Map(routes.map((route) => [route.path, Route.write(Route.read({ ...route, isPrivate: false })) as JsonMap])),
  );
  const sections = {
    readAfterDueRefresh: vi.fn(async (): Promise<JsonMap> => ({})),
    readNowAndRefreshIfOutdated: vi.fn((): JsonMap => ({})),
    startDueRefreshAndWaitForRestore: vi.fn(async () => {}),
    loadAnySectionsOrTimeOut: vi.fn(async () => {}),
    storeNowAndAfterChanges: vi.fn(async () => {}),
  };
  const report = vi.fn();
  const settings = { authorizationServerUrl: 'https://login.example/{tenant}/' };
  const app = {
    navigation,
    messages: new Messages({ navigation, run: runOnPage }),
    network: {
      request: vi.fn(async ({ url }: BackendCall) => ({ ...emptyResult, ...responses[url] })),
      download: vi.fn(async () => new Response('content', { headers: { 'content-type': 'application/pdf' } })),
    },
    sections,
    session: new Session({ device, sections, settings, report }),
    consentChanges: new Listeners(),
    device,
    lifecycle: new AppLifecycle(),
    engine: new StateEngine(states, vi.fn()),
    templates: [],
    configurationUrl: () => 'backend:configuration',
    ownOrigins: ['https://shop.example'],
    runOnPage,
    currentPageScope: vi.fn((): NodeScope | undefined => undefined),
    track: vi.fn(),
    outsideServices: vi.fn(async (): Promise<OutsideServices | undefined> => undefined),
    report,
  } satisfies AppServices;
  const dispatcher = new ActionDispatcher(app, undefined, onResult);
  return {
    ...app,
    dispatcher,
    /** Runs an action as pages do. */
    async run(action: string, parameters: Record<string, string> = {}, type = 'get', more: Partial<ActionCall> = {}) {
      const results = await dispatcher.dispatch([
        { ...createActionCallFromItem({ action, type, parameters }, states), ...more },
      ]);
      return results[0] as ActionResult;
    },
    /** Runs an action once for each set of parameters, like calls that have waited in a queue together. */
    runQueued: (action: string, sets: readonly Record<string, string>[], type = 'get') =>
      dispatcher.dispatch(
        sets.map((parameters) => ({
          ...createActionCallFromItem({ action, type, parameters }, states),
          queue: 'queue',
        })),
      ),
    /** The paths of the open pages. The page on top is the last one. */
    paths: () => navigation.pagesInStack.map(({ path }) => path),
    /** The requests that the backend has received. */
    backendRequests: () => app.network.request.mock.calls.map(([call]) => call),
  };
}
