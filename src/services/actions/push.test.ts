/*
 * Follows a push registration through its life in a test app with mocked phone and outside
 * services: asking, refusal, pause at sign-out and resumption. The helper prepares an app in which
 * registration succeeds, and the tests then overturn single conditions through the mocks it
 * returns. The stored push state links the steps, so the order of calls within a test matters: a
 * later step starts from the state that an earlier one left.
 */
import { expect, test, vi } from 'vitest';
import type { OutsideServices } from '../outside/outsideServices';
import { testApp } from '../testing';
import { offerPushUnlessFirstPageOrRefused, resumeOrPausePush } from './push';
import { runTasksAfterPageLoad } from './tasksAfterPageLoad';

/** Creates an app whose shopper has not been asked for push messages yet. */
async function appWithPush(pages = ['/home', '/offer']) {
  const app = await testApp();
  const engagement = { mayIdentifyBySettingsOrConsent: vi.fn(async () => true) };
  const registerPushTokenWhereAllowed = vi.fn();
  app.outsideServices.mockResolvedValue({ engagement, registerPushTokenWhereAllowed } as unknown as OutsideServices);
  // The two keys differ so that a test can tell which one was used: "phone key" has to win over
  // the general "key".
  const section = { senderId: 'key', senderId_android: 'phone key', initializationRoute: '/offer' };
  app.sections.readAfterDueRefresh.mockResolvedValue(section);
  const phone = await app.device.loadPhone();
  phone.hasPermission.mockResolvedValue(false);
  // A granted permission stays granted, because `resumeOrPausePush` checks `hasPermission` again
  // and would otherwise pause instead of subscribing.
  phone.requestPermission.mockImplementation(async () => {
    phone.hasPermission.mockResolvedValue(true);
    return true;
  });
  // The second page gives the visit a referrer. With a single page,
  // `offerPushUnlessFirstPageOrRefused` returns before it asks.
  for (const path of pages) app.navigation.openPageUnlessJustOpened({ path, address: path, parameters: {} });
  return { ...app, ...phone, engagement, registerPushTokenWhereAllowed };
}
type TestApp = Awaited<ReturnType<typeof appWithPush>>;

test('registers the push address when the shopper permits push messages', async () => {
  const app = await appWithPush();
  expect((await app.run('action:register_for_push')).outcome).toBe('done');
  expect(app.push.subscribeToPush).toHaveBeenCalledExactlyOnceWith('phone key');
  expect(app.registerPushTokenWhereAllowed).toHaveBeenCalledExactlyOnceWith('address');
});

// `questions` is how often the shopper gets asked: 0 where `registerForPush` finds the obstacle
// beforehand, 1 where it shows only in the answer or in the missing address.
test.each<[why: string, questions: number, prepare: (app: TestApp) => void]>([
  ['the shopper refuses', 1, ({ requestPermission }) => requestPermission.mockResolvedValue(false)],
  ['the browser has no push messages', 0, ({ push }) => push.isPushAvailable.mockResolvedValue(false)],
  ['the browser has no push service', 1, ({ push }) => push.subscribeToPush.mockResolvedValue(undefined)],
  ['the shop has no push key', 0, ({ sections }) => sections.readAfterDueRefresh.mockResolvedValue({})],
  [
    'the engagement service may not know the shopper',
    0,
    ({ engagement }) => engagement.mayIdentifyBySettingsOrConsent.mockResolvedValue(false),
  ],
  [
    'outside services may not receive any data',
    0,
    ({ outsideServices }) => outsideServices.mockResolvedValue(undefined),
  ],
])('the registration for push messages fails when %s', async (_, questions, prepare) => {
  const app = await appWithPush();
  prepare(app);
  expect((await app.run('action:register_for_push')).outcome).toBe('refused');
  expect(app.requestPermission).toHaveBeenCalledTimes(questions);
  expect(app.registerPushTokenWhereAllowed).not.toHaveBeenCalled();
});

test('asks for push messages on the page that the shop has chosen, but not on the first page or after a refusal', async () => {
  const app = await appWithPush();
  app.requestPermission.mockResolvedValue(false);
  runTasksAfterPageLoad('/product', app);
  runTasksAfterPageLoad('/offer', app);
  // The page load doesn't wait for its tasks, so the stored refusal is the signal that the
  // question has been answered.
  await expect.poll(() => app.device.store.read('persistent:push_messages')).toBe('refused');
  await offerPushUnlessFirstPageOrRefused(app);
  expect(app.requestPermission).toHaveBeenCalledOnce();
  const justOpened = await appWithPush(['/offer']);
  await offerPushUnlessFirstPageOrRefused(justOpened);
  expect(justOpened.requestPermission).not.toHaveBeenCalled();
});

test('stops push messages after a sign-out, and starts them again after the next sign-in', async () => {
  const app = await appWithPush();
  await app.run('action:register_for_push');
  await app.run('action:logout');
  expect(app.push.unsubscribeFromPush).toHaveBeenCalledOnce();
  // The state is "paused" and nobody is signed in, so this call returns early and the count stays
  // at 1.
  await resumeOrPausePush(app);
  expect(app.push.subscribeToPush).toHaveBeenCalledOnce();
  vi.spyOn(app.session, 'isSignedIn').mockResolvedValue(true);
  await resumeOrPausePush(app);
  expect(app.push.subscribeToPush).toHaveBeenCalledTimes(2);
  // Push messages also end when the shopper withdraws the consent.
  app.engagement.mayIdentifyBySettingsOrConsent.mockResolvedValue(false);
  // The previous call set the state back to "on". Without that, `pausePush` would return before
  // unsubscribing a second time.
  await resumeOrPausePush(app);
  expect(app.push.unsubscribeFromPush).toHaveBeenCalledTimes(2);
});

test('a sign-out removes all push messages, and cancels a registration that is in progress', async () => {
  const app = await appWithPush();
  let subscribed = (_: string) => {};
  app.push.subscribeToPush.mockReturnValue(new Promise((resolve) => (subscribed = resolve)));
  const registering = app.run('action:register_for_push');
  // The sign-out must come after the state has become "on". Earlier, it would find nothing to
  // pause, and the registration would go through.
  await expect.poll(() => app.push.subscribeToPush).toHaveBeenCalled();
  await app.run('action:logout');
  // The address arrives when the state is already "paused", so it is dropped and the action fails.
  subscribed('address');
  expect((await registering).outcome).toBe('refused');
  expect(app.push.closeNotifications).toHaveBeenCalledOnce();
  expect(app.registerPushTokenWhereAllowed).not.toHaveBeenCalled();
});
