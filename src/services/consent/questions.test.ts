/*
 * Runs the start-page questions against a test app and watches its navigation stack to see when
 * each appears. Both tests open pages through `app.run`, then poll, because a question is shown
 * only after several asynchronous steps.
 */
import { expect, test } from 'vitest';
import { testApp } from '../testing';
import { askOnStartPageAfterOtherQuestions } from './questions';

test('asks the tracking question when the first page has loaded and nothing covers it', async () => {
  const app = await testApp({ 'backend:/offer': { outcome: 'refused' } });
  app.device.store.write('public_route', '/offer');
  const asked = () => app.navigation.stack.some(({ id }) => id === 'tracking');
  const load = async (path: string) => {
    await app.run('action:load_page', { path });
    // Waits until the code for the question has loaded.
    await import('./trackingQuestion');
    // A timer runs after the pending promise callbacks, so a question they would open is already
    // on the stack when `asked()` is expected to be false.
    await new Promise((resolve) => setTimeout(resolve));
  };
  await app.run('/offer', {}, 'navigation');
  await load('/offer');
  expect(asked()).toBe(false);

  await app.run('/home', {}, 'navigation');
  await app.run('/product', {}, 'navigation');
  await load('/home');
  expect(asked()).toBe(false);
  app.navigation.closeTop();
  await expect.poll(asked).toBe(true);
});

test('asks several questions one after the other, each once, and closes those that are no longer due', async () => {
  const app = await testApp();
  const { navigation } = app;
  const asked: string[] = [];
  const answered = new Set(['answered']);
  const ask = (id: string) => {
    const show = () => {
      asked.push(id);
      navigation.openOverlay({ id, view: () => id });
    };
    return askOnStartPageAfterOtherQuestions({ id, isDue: () => !answered.has(id), show }, app);
  };
  await app.run('/home', {}, 'navigation');
  // The second 'first' gets the promise of the one still open, and 'answered' isn't due, so five
  // calls show three questions.
  const answers = Promise.all(['first', 'second', 'first', 'answered', 'third'].map(ask));
  for (const [place, id] of ['first', 'second', 'third'].entries()) {
    await expect.poll(() => asked.at(place)).toBe(id);
    // The home page plus one overlay: later questions wait until this one closes.
    expect(navigation.stack).toHaveLength(2);
    if (id === 'second') {
      // The shopper answers this question in another tab.
      answered.add(id);
      // Makes the open question check `isDue` again, which closes it without `closeTop`.
      app.consentChanges.notify();
    } else navigation.closeTop();
  }
  await answers;
  expect(asked).toHaveLength(3);
});
