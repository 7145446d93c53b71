import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ButtonItem } from '../../engine/actions/response';
import { Navigation } from '../navigation/navigation';
import { testApp } from '../testing';
import { Messages } from './messages';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const button = (label: string) => ButtonItem.read({ label, action: `/${label}` });

function messages() {
  const navigation = new Navigation();
  const run = vi.fn();
  return { navigation, run, messages: new Messages({ navigation, run }) };
}

test.each([
  ['banner', { durationInSeconds: undefined }, 'error', ['one', 'two'], 8000],
  ['banner', { durationInSeconds: 0 }, 'error', ['one', 'two'], 1000],
  ['note', { waitForSeconds: undefined }, 'userTriggeredStatus', ['ONE'], 2000],
])('a %s with %j', (type, time, status, labels, milliseconds) => {
  const { messages: shown } = messages();
  shown.show({ type, style: 'error', message: 'Sold out', actions: ['one', 'two', 'three'].map(button), ...time });
  const notice = shown.current();
  expect([notice?.status, notice?.buttons.map(({ label }) => label), notice?.lifetime]).toEqual([
    status,
    labels,
    milliseconds,
  ]);
});

test('a press runs the action once and takes the notice away, but not the next one', () => {
  const { messages: shown, run } = messages();
  shown.show({ type: 'banner', message: 'first', actions: [button('one')] });
  shown.current()?.buttons[0]?.press();
  shown.current()?.buttons[0]?.press();
  expect(run).toHaveBeenCalledExactlyOnceWith(button('one'));
  shown.show({ message: 'second' });
  vi.advanceTimersByTime(400);
  expect(shown.current()?.message).toBe('second');
});

test('what is said while the shopper is taken to another page is read there', async () => {
  const { messages: shown } = messages();
  let arrive = () => {};
  const way = shown.holdDuring(() => new Promise<void>((resolve) => (arrive = resolve)));
  shown.show({ type: 'banner', message: 'Thank you' });
  expect(shown.current()).toBeUndefined();
  arrive();
  await way;
  expect(shown.current()?.message).toBe('Thank you');
});

test('the notes of one answer are read one after the other; a later one comes at once', async () => {
  const { messages: shown } = messages();
  const say = (...texts: string[]) => {
    for (const message of texts) shown.show({ message });
  };
  const read = () => {
    const notice = shown.current();
    shown.hide(notice);
    return notice?.message;
  };
  say('Added', 'Free delivery');
  expect([read(), read(), read()]).toEqual(['Added', 'Free delivery', undefined]);
  say('Added', 'Free delivery');
  await undefined;
  say('Removed');
  expect([read(), read()]).toEqual(['Removed', undefined]);
});

test('what has gone wrong can be read before an order is said to have gone well', async () => {
  const { messages: shown } = messages();
  shown.show({ type: 'banner', style: 'error', message: 'Not saved' });
  await undefined;
  shown.show({ message: 'Ordered' });
  expect(shown.current()?.message).toBe('Not saved');
  vi.advanceTimersByTime(2500);
  expect(shown.current()?.message).toBe('Ordered');
});

test.each([
  ['banner', 8000],
  ['snackbar', 2000],
])('whoever is asked by a %s has the time to answer', async (messageType, lifetime) => {
  const app = await testApp();
  await app.run('action:action_confirmation', { messageType, message: 'Empty the cart?', confirmationLabel: 'Yes' });
  expect(app.messages.current()?.lifetime).toBe(lifetime);
});

test('a notice goes with its page, unless it came with the tap that left the page', () => {
  const { messages: shown, navigation } = messages();
  const open = (path: string) => navigation.push({ path, address: path, parameters: {} });
  shown.show({ message: 'Added', waitForSeconds: 5 });
  open('/cart');
  expect(shown.current()).toBeDefined();
  vi.advanceTimersByTime(2000);
  open('/pay');
  expect(shown.current()).toBeUndefined();
});

test('what may have gone wrong, and nobody has read yet, is said on the next page', () => {
  const { messages: shown, navigation } = messages();
  shown.show({ type: 'banner', style: 'error', message: 'It is full' });
  shown.show({ type: 'banner', message: 'This may have reached us' });
  vi.advanceTimersByTime(2000);
  navigation.push({ path: '/pay', address: '/pay', parameters: {} });
  expect(shown.current()?.message).toBe('This may have reached us');
});

test('nothing is said without a text', () => {
  const { messages: shown, navigation } = messages();
  for (const type of ['banner', 'dialog', '']) shown.show({ type, message: '' });
  expect([shown.current(), navigation.entries.length]).toEqual([undefined, 0]);
});

test('one dialog comes after the other, and none twice', async () => {
  vi.useRealTimers();
  // A busy machine takes its time to load what dialogs are made of.
  await import('./MessageDialog');
  const { messages: shown, navigation } = messages();
  navigation.push({ path: '/cart', address: '/cart', parameters: {} });
  const ask = (message: string) => shown.show({ type: 'dialog', message });
  for (const question of ['Ordered?', 'Ordered?', 'Another bottle?', 'Another bottle?', 'A bag?']) ask(question);
  for (let left = 3; left > 0; left--) {
    await vi.waitFor(() => expect(navigation.entries).toHaveLength(2));
    navigation.back();
  }
  await new Promise((resolve) => setTimeout(resolve));
  expect(navigation.entries).toHaveLength(1);
});
