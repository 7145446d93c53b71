/*
 * Tests the queue of notices and the dialogs in `Messages` without drawing them. The tests take
 * the part of the view: they read `current()`, and they call `markReadAndShowNextIfAny` or
 * `removeNotice` themselves. Messages shown without an `await` between them belong to one
 * response, and `await undefined` starts the next one, because simulated timers leave microtasks
 * real. Most tests use a real `Navigation` and a mock for running actions, while the one about
 * questions needs a whole test app.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ButtonItem } from '../../engine/actions/response';
import { appText } from '../../platform/texts/appText';
import { Navigation } from '../navigation/navigation';
import { testApp } from '../testing';
import { Messages, type Notice } from './messages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const button = (label: string) => ButtonItem.read({ label, action: `/${label}` });

const open = (path: string, navigation: Navigation) =>
  navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });

function createMessages() {
  const navigation = new Navigation();
  const run = vi.fn();
  return { navigation, run, messages: new Messages({ navigation, run }) };
}

// The banner without a duration gets 8000 ms, as "Sold out" takes less time to read. A duration of
// 0 is raised to one second. "note" is an unknown type and becomes a snackbar, which ignores the
// style and keeps one button, in capitals.
test.each([
  ['banner', { durationInSeconds: undefined }, 'error', ['one', 'two'], 8000],
  ['banner', { durationInSeconds: 0 }, 'error', ['one', 'two'], 1000],
  ['note', { waitForSeconds: undefined }, 'userTriggeredStatus', ['ONE'], 2000],
])('a %s with %j has the right style, buttons and duration', (type, time, status, labels, milliseconds) => {
  const { messages } = createMessages();
  messages.showOrPostpone({
    type,
    style: 'error',
    message: 'Sold out',
    actions: ['one', 'two', 'three'].map(button),
    ...time,
  });
  const notice = messages.current();
  expect([notice?.status, notice?.buttons.map(({ label }) => label), notice?.lifetimeMs]).toEqual([
    status,
    labels,
    milliseconds,
  ]);
});

test('a button runs its action once and removes its notice, but not the next one', () => {
  const { messages, run } = createMessages();
  messages.showOrPostpone({ type: 'banner', message: 'first', actions: [button('one')] });
  messages.current()?.buttons[0]?.press();
  // The notice stays for 300 ms after the first press, so this presses the same button again.
  messages.current()?.buttons[0]?.press();
  expect(run).toHaveBeenCalledExactlyOnceWith(button('one'));
  // Without an `await` before it, this message queues behind "first" instead of replacing it.
  // After 300 ms, "first" is removed by its id, and "second" moves up.
  messages.showOrPostpone({ message: 'second' });
  vi.advanceTimersByTime(400);
  expect(messages.current()?.message).toBe('second');
});

test('shows a postponed message after the next page has opened', async () => {
  const { messages } = createMessages();
  let openPage = () => {};
  // `postponeDuring` calls its step synchronously, so `openPage` is already the resolving function
  // when this line ends.
  const postponing = messages.postponeDuring(() => new Promise<void>((resolve) => (openPage = resolve)));
  messages.showOrPostpone({ type: 'banner', message: 'Thank you' });
  expect(messages.current()).toBeUndefined();
  openPage();
  // The message is only shown after the step has ended, in the `finally` block of
  // `postponeDuring`.
  await postponing;
  expect(messages.current()?.message).toBe('Thank you');
});

test('shows the messages of one response one after the other, and replaces them by a later message', async () => {
  const { messages } = createMessages();
  const showAll = (...texts: string[]) => {
    for (const message of texts) messages.showOrPostpone({ message });
  };
  const read = () => {
    const notice = messages.current();
    if (notice) messages.removeNotice(notice);
    return notice?.message;
  };
  showAll('Added', 'Free delivery');
  expect([read(), read(), read()]).toEqual(['Added', 'Free delivery', undefined]);
  showAll('Added', 'Free delivery');
  // Ends the response. "Removed" then starts a new one and drops both notices, as neither is an
  // error or a warning.
  await undefined;
  showAll('Removed');
  expect([read(), read()]).toEqual(['Removed', undefined]);
});

// Each change runs twice, before and after the error counts as read. The page test switches from
// "/cart" to "/pay", so that the current page really changes both times.
test.each<[happens: string, change: (app: ReturnType<typeof createMessages>) => void]>([
  [
    'there is another error',
    ({ messages }) => messages.showOrPostpone({ type: 'banner', style: 'error', message: 'Sold out' }),
  ],
  ['another page opens', ({ navigation }) => open(navigation.pagesInStack.length ? '/pay' : '/cart', navigation)],
  ['the network is back', ({ messages }) => messages.hideOfflineNoticesUnlessUnread()],
])('an error stays until the shopper could read it, even if %s', async (_, change) => {
  const app = createMessages();
  const { messages } = app;
  // The error has this text because the return of the network only removes notices with an offline
  // text.
  const message = appText('offlineMessageDescription');
  messages.showOrPostpone({ type: 'banner', style: 'error', message });
  await undefined;
  change(app);
  const notice = messages.current();
  expect(notice?.message).toBe(message);
  // If "Sold out" is waiting, this already removes the first error. In the other cases the error
  // is alone and only gets marked as read, so it takes the second change to remove it.
  messages.markReadAndShowNextIfAny(notice as Notice);
  change(app);
  expect(messages.current()?.message).not.toBe(message);
});

test('shows a snackbar as long as reading it takes, unless the shop sets a duration', () => {
  const { messages } = createMessages();
  // The text has 100 characters, so the estimate is 1000 + 50 * 100 = 6000 ms.
  const message =
    'We can’t bring ice cream on Saturday, as the van has no freezer. Choose another day, or take it out.';
  messages.showOrPostpone({ message });
  expect(messages.current()?.lifetimeMs).toBeGreaterThan(5000);
  messages.showOrPostpone({ message, waitForSeconds: 2 });
  expect(messages.current()?.lifetimeMs).toBe(2000);
});

test.each([
  ['banner', 8000],
  ['snackbar', 2000],
])('a question in a %s stays long enough to be answered', async (messageType, lifetime) => {
  const app = await testApp();
  await app.run('action:action_confirmation', { messageType, message: 'Empty the cart?', confirmationLabel: 'Yes' });
  expect(app.messages.current()?.lifetimeMs).toBe(lifetime);
});

test('doesn’t show a message without a text', () => {
  const { messages, navigation } = createMessages();
  // An empty text is refused before the type matters, so not even a dialog is prepared.
  for (const type of ['banner', 'dialog', '']) messages.showOrPostpone({ type, message: '' });
  expect([messages.current(), navigation.stack.length]).toEqual([undefined, 0]);
});

test('shows dialogs one after the other, and equal ones only once', async () => {
  // With simulated time, the `setTimeout` awaited at the end would never fire.
  vi.useRealTimers();
  // Loaded first, because this can take long on a busy computer.
  await import('./MessageDialog');
  const { messages, navigation } = createMessages();
  open('/cart', navigation);
  const ask = (message: string) => messages.showOrPostpone({ type: 'dialog', message });
  // Five questions lead to three dialogs. The second "Ordered?" equals the open dialog and is
  // dropped at once. Both "Another bottle?" wait until "Ordered?" closes. Then the first of them
  // opens, and the other finds its equal on top and gives up.
  for (const question of ['Ordered?', 'Ordered?', 'Another bottle?', 'Another bottle?', 'A bag?']) ask(question);
  for (let left = 3; left > 0; left--) {
    // The page and a single dialog make two layers. A second dialog on top would make three.
    await vi.waitFor(() => expect(navigation.stack).toHaveLength(2));
    navigation.closeTop();
  }
  // Gives calls that still wait a chance to continue, so that a surplus dialog would be in the
  // stack by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(navigation.stack).toHaveLength(1);
});
