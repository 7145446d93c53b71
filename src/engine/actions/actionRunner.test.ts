/*
 * Runs actions through a real `ActionRunner` with real states, while the form, the content and the
 * sending are fakes that record what reaches them. `page` creates this setup, and its `run` hands
 * an action and an event to the runner. The fakes give no responses: a call counts as unanswered
 * as long as a test keeps it in `open`. The tests cover the contents of requests, the order of
 * effects, repeated taps, and what still runs after an error.
 */
import { describe, expect, test, vi } from 'vitest';
import { NodeContext, StateObserver } from '../nodes/node';
import { ContextDataStore } from '../state/contextDataStore';
import { StateEngine } from '../state/stateEngine';
import { Edit, RoundTrip, type Source } from '../state/timeline';
import type { ActionCall } from './actionCall';
import { type ActionPage, ActionRunner } from './actionRunner';
import { ScrollParameters } from './callParameters';
import { ActionDefinition, type NodeReplacement } from './records';

/**
 * Creates a page with a single state, which has the id "page" and the entries in `values`. Unless
 * a test replaces `send`, calls are added to `sent` but not to `open`, so the runner finds no
 * unanswered call and sends repeated actions again.
 */
function page(values: Record<string, unknown> = {}) {
  const states = new ContextDataStore();
  const contextData = Object.entries(values).map(([path, value]) => ({ path, value }));
  const context = NodeContext.read({ id: 'page', contextData });
  const state = states.takeOverOrCreateStateForNode(context);
  states.keepStateWhileMounted(state);
  const sent: ActionCall[] = [];
  /** Calls without a response. Only tests that need them add calls. */
  const open: ActionCall[] = [];
  const host = {
    form: {
      addValuesUnlessBlocked: vi.fn(),
      submit: vi.fn(() => ({ hasShownErrors: false })),
      hasFieldsWithUnloadedCode: false as boolean,
      revealUnloadedFieldAndRetryLoading: vi.fn(),
    },
    content: { replaceNodes: vi.fn((_: readonly NodeReplacement[]) => false), scrollTo: vi.fn() },
    // Finds the newest of the open calls to a URL. An older call to the same URL is hidden by it,
    // which matters for values that are changed and changed back.
    findLatestCallToSameUrl: ({ url }: ActionCall) => open.findLast((call) => call.url === url),
    send: vi.fn(async (call: ActionCall) => void sent.push(call)),
    report: vi.fn(),
  } satisfies ActionPage;
  const runner = new ActionRunner(new StateEngine(states, host.report), host);
  const run = (action: object, event = {}) => runner.run(ActionDefinition.read(action), event);
  // A form field that isn't linked to the runner yet. `sent` is a mock, so that a test can change
  // what the field contributes between two taps.
  const field = { isShown: true, edit: undefined, sent: vi.fn(() => ({ note: 'ring' })) };
  return { state, states, sent, open, host, runner, run, field };
}

/**
 * Describes a change that sets one entry of the state "page". The value can be fixed, or an
 * expression such as "[var:next]" that is evaluated when the action runs.
 */
function set(path: string, value: unknown) {
  return { targetId: 'page', path, expression: { operation: 'set', value } };
}

// Both parameters are called `index` and differ only in their source: the first comes from the
// event, the second from the action in the document.
test('the index of a chosen menu entry is sent, but not that of a part of the page', async () => {
  const { run, sent } = page();
  await run({ type: 'get', url: '/menu' }, { values: { index: '3' } });
  await run({ type: 'get', url: '/part', parameters: { index: '1' } });
  expect(sent.map(({ parameters }) => parameters.index)).toEqual(['3', undefined]);
});

test('an action changes the state, then nodes, then saves the form and sends its request; chosen actions follow', async () => {
  // With these values, `twice` becomes 2 × 2 = 4, and `isLarge` becomes true because 2 is less
  // than 4. So `large` changes from false to true, and its listener notes "assignments".
  const { run, runner, state, host } = page({ count: 2, double: 0, large: false });
  const effects: string[] = [];
  const note = (effect: string) => void effects.push(effect);
  state.subscribeToEntry('double', () => note(`double is ${state.get('double')}`));
  state.subscribeToEntry('large', () => note('assignments'));
  // Actions without partial updates must not add a note, so an empty list of replacements is
  // passed over.
  host.content.replaceNodes.mockImplementation(([first]) => {
    if (first) note('partial updates');
    return Boolean(first);
  });
  host.form.submit.mockImplementation(() => {
    note('form');
    return { hasShownErrors: false };
  });
  host.send.mockImplementation(async ({ url, parameters }) => note(`${url} with ${parameters.size}`));
  // An earlier action has left the size "small". The order's own "large" must replace it, also for
  // the follow-up requests, which name no size themselves.
  runner.inputValues.addFromAction({ size: 'small' });

  const done = run({
    type: 'post',
    url: '/order',
    parameters: { size: 'large' },
    partialUpdates: [{ targetNodeId: 'n', widget: {} }],
    reactions: [set('large', '[var:isLarge]')],
    logicReactions: [
      {
        ...{ targetId: 'page', path: 'count', operation: 'lt', value: '[var:twice]', tempVarName: 'isLarge' },
        whenTrue: {
          ...{ type: 'get', url: '/from-condition', reactions: [set('double', '[var:twice]')] },
          logicReactions: [{ targetId: 'page', path: 'large', whenTrue: { type: 'get', url: '/inner' } }],
        },
      },
    ],
    mathematicalReactions: [
      {
        ...{ targetId: 'page', path: 'count', operation: 'multiply', value: 2, tempVarName: 'twice' },
        whenDone: { type: 'get', url: '/from-calculation' },
      },
    ],
  });
  // This is noted after `run` has returned but before its promise is awaited. Its place in the
  // list shows that the order is sent synchronously, still within the tap, and that the follow-up
  // actions start later.
  note('the tap is over');
  await done;

  // The action after the calculation runs before the one chosen by the condition, although the
  // document lists the condition first. The condition's action can still read `twice`, so `double`
  // becomes 4. "/inner" follows last, because `large` is true by then. Each follow-up action saves
  // the form again before its request.
  expect(effects).toEqual([
    'assignments',
    'partial updates',
    'form',
    '/order with large',
    'the tap is over',
    'form',
    '/from-calculation with large',
    'double is 4',
    'form',
    '/from-condition with large',
    'form',
    '/inner with large',
  ]);
});

test('a request contains all values that the page has collected by then', async () => {
  const { run, sent, runner, states } = page();
  // `city` is sent when an action names this state, but `hiddenNote` is not, because its path
  // contains "hidden".
  const address = NodeContext.read({
    id: 'address',
    contextData: [
      { path: 'city', value: 'Quito' },
      { path: 'hiddenNote', value: 'x' },
    ],
  });
  states.keepStateWhileMounted(states.takeOverOrCreateStateForNode(address));
  runner.inputValues.addFromAction({ name: 'Ana', pin: '1234', value: 'from the form' });
  runner.inputValues.markSecret('pin');

  // These parameters last differently long. The entry `city`, which `fromContext` brings in, is
  // also sent with the next request. `loadMore` and `openPageSuccess` apply to this one call.
  const once = { fromContext: 'address', loadMore: 'true', openPageSuccess: '/thanks' };
  run({ type: 'post', url: '/a', parameters: { value: 'from the action', ...once } });
  run({ type: 'post', url: '/b' }, { contextId: 'row', values: { value: 'from the event' } });

  expect(sent).toMatchObject([{ loadMore: true }, { loadMore: false }]);
  // The `value` from the form loses both times: to the action's own parameter in the first call,
  // and to the event's value in the second.
  expect(sent.map(({ parameters }) => parameters)).toEqual([
    { name: 'Ana', pin: '1234', value: 'from the action', city: 'Quito', openPageSuccess: '/thanks' },
    { name: 'Ana', pin: '1234', value: 'from the event', city: 'Quito', contextId: 'row' },
  ]);
  expect(sent[1]?.secretKeys).toEqual(['pin']);
});

// An app action, a request with a position and an order run one after the other on the same page,
// so that each shows what the ones before it have left behind.
test('parameters of app actions, and those that the phone fills in, are not sent with later requests', async () => {
  const { run, sent, runner } = page();
  runner.inputValues.addFromAction({ name: 'Ana' });
  run({ type: 'get', url: 'action:save_user_preference', parameters: { agregated: '[]', key: 'size' } });
  run({ type: 'get', url: '/shops', parameters: { 'geo:lat': '', near: 'true' } });
  run({ type: 'post', url: '/order', parameters: { cart: '7' } });
  // Each pair is `parameters` and `filledIn`. The app action gets the page's `name` separately in
  // `filledIn`, while requests send it among their parameters. `key` and `geo:lat` don't appear in
  // later calls, but `near` does.
  expect(sent.map(({ parameters, filledIn }) => [parameters, filledIn])).toEqual([
    [{ agregated: '[]', key: 'size' }, { name: 'Ana' }],
    [{ name: 'Ana', 'geo:lat': '', near: 'true' }, {}],
    [{ name: 'Ana', near: 'true', cart: '7' }, {}],
  ]);
});

test('the parameters of a button are sent with later requests until the backend refuses them', async () => {
  const { run, sent } = page();
  const wrap = { type: 'post', url: '/wrap', parameters: { wrap: 'yes' } };
  // The second round shows that a refusal withdraws the parameter of one edit and doesn't block
  // the button: a new tap with a new edit adds `wrap` again.
  for (const edit of [new Edit(), new Edit()]) {
    await run(wrap, { edit });
    await run({ type: 'post', url: '/order' });
    // Plays the backend's part: the edit is tied to the round trip of its own request, which then
    // ends with a refusal. The next order must leave `wrap` out.
    const roundTrip = new RoundTrip(true);
    edit.markSentInOwnCall(roundTrip);
    roundTrip.recordResult('refused');
    await run({ type: 'post', url: '/order' });
  }
  const orders = sent.filter(({ url }) => url === '/order');
  expect(orders.map(({ parameters }) => parameters.wrap)).toEqual(['yes', undefined, 'yes', undefined]);
});

test('a secret value is recognised under every name', async () => {
  const { run, sent, runner } = page({ copy: '1234', size: 'large' });
  runner.inputValues.addFromAction({ pin: '1234' });
  runner.inputValues.markSecret('pin');
  // The pin travels in two more ways here: `fromContext` sends the entry `copy` as a parameter,
  // and `sendContextData` puts all states into the single text `contextData`.
  const parameters = { fromContext: 'page', sendContextData: 'true' };
  run({ type: 'post', url: '/order', parameters }, { values: { value: '1234' } });
  run({ type: 'get', url: 'action:track_event', parameters }, { values: { value: '1234' } });
  // A value from the document is no secret, even under the name of one.
  run({ type: 'get', url: 'action:save_user_preference', parameters: { key: 'pin', value: 'none' } });
  // `size` is missing in all three lists, because its value isn't the pin. The third call names no
  // state, but `copy` is still among the page's values since the first request. Its own `value` is
  // "none", so that name isn't listed.
  expect(sent.map(({ secretKeys }) => [...secretKeys].sort())).toEqual([
    ['contextData', 'copy', 'pin', 'value'],
    ['contextData', 'copy', 'pin', 'value'],
    ['copy', 'pin'],
  ]);
});

// A missing field holds back a tap that posts, even if the `post` is inside the branch of a
// condition. Reading, going back, choosing a value and automatic reports go on.
test.each<[runs: boolean, what: string, action: object, event?: object]>([
  [false, 'a button that orders', { type: 'post', url: '/order' }],
  [
    false,
    'a button that orders under a condition',
    { logicReactions: [{ whenTrue: { type: 'post', url: '/order' } }] },
  ],
  [true, 'a button that only reads', { type: 'get', url: '/help' }],
  [true, 'the back button', { type: 'navigation', url: 'action:pop' }],
  [true, 'a choice', { type: 'post', url: '/day' }, { input: 'sunday' }],
  [true, 'an automatic report', { type: 'post', url: '/seen' }, { isAutomatic: true }],
])('while a form field is missing, an action runs (%s) for %s', async (runs, _, action, event) => {
  const { run, state, sent, host } = page({ busy: false });
  host.form.hasFieldsWithUnloadedCode = true;
  await run({ ...action, reactions: [set('busy', true)] }, event);
  // A blocked action must not change the state either. Otherwise, the button would show that it is
  // busy, although no request is under way.
  expect([state.get('busy'), sent.length]).toEqual([runs, runs ? 1 : 0]);
});

test('a request that a field sends while the form is saved doesn’t contain the parameters of the form’s action', () => {
  const { run, sent, host } = page();
  // The field sends its request while the order is still being prepared, so "/field" goes out
  // first. It must not pick up the order's `skeleton` or `openPageSuccess`, and the order must
  // still have both afterwards.
  host.form.submit.mockImplementationOnce(() => {
    void run({ type: 'post', url: '/field' });
    return { hasShownErrors: false };
  });
  run({ type: 'post', url: '/order', parameters: { skeleton: 'spinner', openPageSuccess: '/thanks' } });
  expect(sent.map(({ url, skeleton, parameters }) => [url, skeleton, parameters.openPageSuccess])).toEqual([
    ['/field', '', undefined],
    ['/order', 'spinner', '/thanks'],
  ]);
});

// A second tap on an order is dropped while the first is unanswered, unless the shopper has
// changed something that the request contains. Changes by the backend don't count, because a
// corrected amount must not turn a double tap into two orders. Taps that change an amount, and
// those in a named queue, are all sent.
describe('two taps on the same button, the second before the response to the first:', () => {
  // Adds 1 to `count` and keeps the sum in `next`, which the change below writes back. Two taps
  // take the amount from 0 to 1 and then to 2, so the second is a change of its own.
  const next = { targetId: 'page', path: 'count', operation: 'sum', value: 1, tempVarName: 'next' };
  const count = set('count', '[var:next]');
  type Page = ReturnType<typeof page>;
  // `sentCalls` is the number of calls to "/cart" after two taps, and `between` is what happens
  // between them.
  test.each<[name: string, action: object, sentCalls: number, between?: (page: Page) => void]>([
    ['an order', {}, 1],
    ['an order whose button shows that it is busy', { reactions: [set('busy', true)] }, 1],
    ['a "+" that changes the amount', { mathematicalReactions: [next], reactions: [count] }, 2],
    [
      'a "+" that changes the amount in a follow-up action',
      { mathematicalReactions: [{ ...next, whenDone: { type: 'internal', reactions: [count] } }] },
      2,
    ],
    ['a "+" in a named queue', { queue: 'cart' }, 2],
    [
      'an order after the shopper has corrected a note',
      {},
      2,
      ({ runner }) => runner.inputValues.rememberUserInput({ note: 'ring twice' }),
    ],
    [
      'an order after the shopper has changed an amount that it contains',
      { parameters: { fromContext: 'page' } },
      2,
      ({ state }) => state.set('count', 3),
    ],
    [
      'an order after the shopper has changed an amount that it doesn’t contain',
      {},
      1,
      ({ state }) => state.set('count', 3),
    ],
    [
      'an order after the backend has corrected an amount',
      { parameters: { fromContext: 'page' } },
      1,
      ({ state }) => state.set('count', 3, new RoundTrip(true)),
    ],
    [
      'an order after the backend has corrected a field',
      {},
      1,
      ({ field }) => field.sent.mockReturnValue({ note: 'Ring' }),
    ],
    [
      'an order after a picture has reported a warning',
      {},
      1,
      ({ run }) => run({ type: 'internal' }, { values: { error: 'slow' } }),
    ],
    [
      'an order after another place was chosen',
      {},
      2,
      ({ run }) => run({ type: 'internal' }, { values: { at: '1' }, isChoice: true }),
    ],
  ])('%s', async (_, more, expected, between) => {
    const opened = page({ count: 0, busy: false });
    const { run, sent, open, host, runner, field } = opened;
    runner.inputValues.linkInput(field);
    // Puts each call into `open` as well, so that it stays unanswered until the test empties the
    // list.
    host.send.mockImplementation(async (call) => {
      sent.push(call);
      open.push(call);
    });
    const action = { type: 'post', url: '/cart', parameters: { product: 'cola', delta: '1' }, ...more };
    await run(action);
    // Parameters from another tap don't make the second order a new one.
    await run({ type: 'post', url: '/like', parameters: { liked: 'beer' } });
    between?.(opened);
    await run(action);
    const orders = () => sent.filter(({ url }) => url === '/cart').length;
    expect(orders()).toBe(expected);
    // Emptying the list stands for the responses to all calls. The same tap then orders once more,
    // which shows that the action isn't blocked for good.
    open.length = 0;
    await run(action);
    expect(orders()).toBe(expected + 1);
  });
});

// A tap is compared with the latest open call to its URL. "18:00" is sent again because "19:00"
// came after it. The switch returns to "/on", whose latest call looks the same, but the tap has a
// new edit. The heart has another URL and doesn't make the second order a new one.
test.each<[name: string, taps: readonly (readonly [url: string, parameters?: object, event?: object])[], sent: number]>(
  [
    ['a time that is changed and changed back', ['18:00', '19:00', '18:00'].map((time) => ['/time', { time }]), 3],
    [
      'a switch with a URL for each state',
      ['on', 'off', 'on'].map((state) => [`/${state}`, {}, { input: state, edit: new Edit() }]),
      3,
    ],
    ['an order before and after a heart', [['/order'], ['/like'], ['/order']], 2],
    [
      'a double tap on each of two places on a map',
      ['7.1', '7.1', '7.2', '7.2'].map((longitude) => [
        '/place',
        {},
        { input: longitude, values: { longitude }, isChoice: true },
      ]),
      2,
    ],
  ],
)('%s, without a response in between: each change is sent once, in order', async (_, taps, count) => {
  const { run, sent, open, host } = page();
  host.send.mockImplementation(async (call) => {
    sent.push(call);
    open.push(call);
  });
  for (const [url, parameters = {}, event = {}] of taps) await run({ type: 'post', url, parameters }, event);
  // The first `count` taps are expected. For the map, the two middle taps look alike here, because
  // the longitude is in the event and not in the parameters. So it makes no difference that the
  // dropped taps are the second and the fourth.
  expect(sent.map(({ url, parameters }) => [url, parameters])).toMatchObject(
    taps.slice(0, count).map(([url, parameters = {}]) => [url, parameters]),
  );
});

test('a name that is changed and changed back is saved each time, but a second tap saves nothing', async () => {
  const { run, runner, sent, open, host } = page();
  host.send.mockImplementation(async (call) => {
    sent.push(call);
    open.push(call);
  });
  // The third save has the same name as the first, but "Anna" was sent in between, so it must be
  // sent to restore "Ann". The fourth repeats the latest call and is dropped, although its field
  // has a new `Edit`: the value decides here.
  for (const name of ['Ann', 'Anna', 'Ann', 'Ann']) {
    runner.inputValues.rememberUserInput({ name });
    runner.inputValues.linkInput({ isShown: true, edit: new Edit(), sent: () => ({ name }) });
    await run({ type: 'post', url: '/save' });
  }
  expect(sent.map(({ parameters }) => parameters.name)).toEqual(['Ann', 'Anna', 'Ann']);
});

test('typing the same text again searches again, but pressing Enter twice doesn’t', async () => {
  const { run, sent, open, host } = page();
  host.send.mockImplementation(async (call) => {
    sent.push(call);
    open.push(call);
  });
  // The text is "tea" each time, so the edit makes the difference. The second search has a new
  // edit and is sent. The third has the same edit as the second, as when Enter is pressed twice.
  const [first, again] = [new Edit(), new Edit()];
  for (const edit of [first, again, again])
    await run({ type: 'get', url: '/search' }, { input: 'tea', values: { searchString: 'tea' }, edit });
  expect(sent.map(({ edit }) => edit)).toEqual([first, again]);
});

// A total of 12 instead of 10 doesn't make a new order by itself; it depends on who caused the
// change. In the last row, `skeleton` is the only difference, and it tells the app what to show
// without being part of the order.
test.each<[sentOrders: number, what: string, second: object, cause?: Source]>([
  [1, 'a button with a new total from the backend', { total: '12' }, new RoundTrip(false)],
  [2, 'a button with a new total from a change by the shopper', { total: '12' }, new Edit()],
  [1, 'another button that orders the same', { total: '10', skeleton: 'spinner' }],
])('sends %i orders for taps on a button and then on %s', async (sentOrders, _, parameters, cause) => {
  const { run, sent, open, host } = page();
  host.send.mockImplementation(async (call) => {
    sent.push(call);
    open.push(call);
  });
  const control = { changedAt: 0 };
  const order = { type: 'post', url: '/order' };
  await run({ ...order, parameters: { total: '10' } }, { control });
  // A new `Edit` serves as a clock: its `createdAt` is a logical time after the first order, so
  // the button counts as changed since then.
  control.changedAt = new Edit().createdAt;
  await run({ ...order, parameters }, { control, cause });
  expect(sent).toHaveLength(sentOrders);
});

// An action of type "internal" changes the page without a request, so `sent` stays empty.
test('operators can use the input of the event', () => {
  const { run, state, sent } = page({ query: '' });
  run({ type: 'internal', reactions: [set('query', '[var:system:inputResult]')] }, { input: 'beer' });
  expect(state.get('query')).toBe('beer');
  expect(sent).toEqual([]);
});

// Without a minimum, two letters are too few and three are enough. "0" permits a search without
// any text. "many" is not a number and counts as missing, so "be" is again too short.
test.each([
  ['be', undefined, false],
  ['bee', undefined, true],
  ['', '0', true],
  ['be', 'many', false],
])('a search for "%s" with a minimum length of %s is sent: %s', (searchString, minCharToSearch, isSent) => {
  const { run, sent } = page();
  const parameters = minCharToSearch === undefined ? {} : { minCharToSearch };
  run({ type: 'search', url: '/search', parameters }, { values: { searchString } });
  // The URL starts with "/", so it is the route of a page, and the search becomes a "navigation".
  expect(sent.map(({ type }) => type)).toEqual(isSent ? ['navigation'] : []);
});

test('a page scrolls only to a node that the action names', () => {
  const { run, host, sent } = page();
  run({ type: 'scrollTo', parameters: { scrollExtentPercentage: '0.5' } });
  run({ type: 'scrollTo', parameters: { widgetKey: 'offers', scrollExtentPercentage: 'half' } });
  // The first action names no node and does nothing. In the second, "half" is not a number and is
  // ignored, so the parameters equal those with the key alone.
  expect(host.content.scrollTo).toHaveBeenCalledExactlyOnceWith(ScrollParameters.read({ widgetKey: 'offers' }));
  expect(sent).toEqual([]);
});

describe('after an error', () => {
  test('in a state change, the request is still sent, without follow-up actions', async () => {
    const { run, sent, host } = page({ open: true });
    // `open` is true, so the condition would choose "/next". Reading the missing path fails,
    // however, and the follow-up action is skipped while the order itself goes out.
    await run({
      type: 'post',
      url: '/order',
      logicReactions: [{ targetId: 'page', path: 'open', whenTrue: { type: 'get', url: '/next' } }],
      reactions: [set('open', '[path:missing]')],
    });
    expect(sent.map(({ url }) => url)).toEqual(['/order']);
    expect(host.report).toHaveBeenCalledExactlyOnceWith(new Error("The provided path doesn't exists."));
  });

  test('in a form field, the next action still runs', async () => {
    const { run, sent, host } = page();
    // The form fails for the first action only. That action sends nothing and its error is
    // reported, but `run` doesn't reject, so the second action can follow.
    host.form.submit.mockImplementationOnce(() => {
      throw new Error('broken field');
    });
    await run({ type: 'post', url: '/a' });
    await run({ type: 'post', url: '/b' });
    expect(sent.map(({ url }) => url)).toEqual(['/b']);
    expect(host.report).toHaveBeenCalledOnce();
  });
});

test('observers run one after the other, each with the actions that it chooses', async () => {
  const { runner, state, sent, host } = page({ count: 3, ready: false });
  const log = vi.fn();
  // `page` creates its host without a `log`, so this test adds one to read the runner's messages.
  Object.assign(host, { log });
  const observer = (path: string, value: unknown, whenTrue: object) =>
    StateObserver.read({
      pathToListen: 'count',
      logicReactions: [{ targetId: 'page', path, operation: 'eq', value, whenTrue }],
    });
  // Both observers listen to `count`, but the second checks `ready`, which the first one sets.
  // "/ready" is sent only if the first observer has finished its changes before the second
  // evaluates its condition.
  await runner.runObservers(
    [
      observer('count', 3, { type: 'internal', reactions: [set('ready', true)] }),
      observer('ready', true, { type: 'get', url: '/ready' }),
    ],
    new Edit(),
  );
  expect(state.get('ready')).toBe(true);
  expect(sent.map(({ url }) => url)).toEqual(['/ready']);
  // START and END alternate, which shows that the second observer doesn't begin before the first
  // has ended.
  expect(log.mock.calls.filter(([, name]) => name === 'galvor:stateObserver').map(([message]) => message)).toEqual([
    expect.stringContaining('START'),
    'Triggered by "count"',
    expect.stringContaining('END'),
    expect.stringContaining('START'),
    'Triggered by "count"',
    expect.stringContaining('END'),
  ]);
});
