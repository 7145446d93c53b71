import { expect, test, vi } from 'vitest';
import type { OutsideServices } from '../outside/outsideServices';
import { testApp } from '../testing';
import { runPageChecks } from './pageChecks';
import { registerForPushUnlessRefused, renewPushRegistration } from './push';

/** An app whose shopper has not been asked yet. */
async function appWithPush(pages = ['/home', '/offer']) {
  const app = await testApp();
  const engagement = { mayIdentify: vi.fn(async () => true) };
  const registerPushToken = vi.fn();
  app.outsideServices.mockResolvedValue({ engagement, registerPushToken } as unknown as OutsideServices);
  const section = { senderId: 'key', senderId_android: 'phone key', initializationRoute: '/offer' };
  app.sections.readFresh.mockResolvedValue(section);
  const phone = await app.device.loadPhone();
  phone.isPermitted.mockResolvedValue(false);
  phone.askForPermission.mockImplementation(async () => {
    phone.isPermitted.mockResolvedValue(true);
    return true;
  });
  for (const path of pages) app.navigation.push({ path, address: path, parameters: {} });
  return { ...app, ...phone, engagement, registerPushToken };
}
type TestApp = Awaited<ReturnType<typeof appWithPush>>;

test('outside services learn where messages go, once the shopper permits them', async () => {
  const app = await appWithPush();
  expect((await app.run('action:register_for_push')).outcome).toBe('done');
  expect(app.push.subscribe).toHaveBeenCalledExactlyOnceWith('phone key');
  expect(app.registerPushToken).toHaveBeenCalledExactlyOnceWith('address');
});

test.each<[why: string, questions: number, prepare: (app: TestApp) => void]>([
  ['the shopper refuses', 1, ({ askForPermission }) => askForPermission.mockResolvedValue(false)],
  ['the browser has no messages', 0, ({ push }) => push.isAvailable.mockResolvedValue(false)],
  ['the browser has no push service', 1, ({ push }) => push.subscribe.mockResolvedValue(undefined)],
  ['the shop has no key', 0, ({ sections }) => sections.readFresh.mockResolvedValue({})],
  ['nobody may know the shopper', 0, ({ engagement }) => engagement.mayIdentify.mockResolvedValue(false)],
  ['outside services hear nothing', 0, ({ outsideServices }) => outsideServices.mockResolvedValue(undefined)],
])('when %s there are no messages, and the page learns that', async (_, questions, prepare) => {
  const app = await appWithPush();
  prepare(app);
  expect((await app.run('action:register_for_push')).outcome).toBe('refused');
  expect(app.askForPermission).toHaveBeenCalledTimes(questions);
  expect(app.registerPushToken).not.toHaveBeenCalled();
});

test('shoppers are asked on the page that the shop has chosen, if it is not their first, and not again after a no', async () => {
  const app = await appWithPush();
  app.askForPermission.mockResolvedValue(false);
  runPageChecks('/product', app);
  runPageChecks('/offer', app);
  await expect.poll(() => app.device.store.read('persistent:push_messages')).toBe('refused');
  await registerForPushUnlessRefused(app);
  expect(app.askForPermission).toHaveBeenCalledOnce();
  const justOpened = await appWithPush(['/offer']);
  await registerForPushUnlessRefused(justOpened);
  expect(justOpened.askForPermission).not.toHaveBeenCalled();
});

test('messages end with the session, and come again with the next one', async () => {
  const app = await appWithPush();
  await app.run('action:register_for_push');
  await app.run('action:logout');
  expect(app.push.unsubscribe).toHaveBeenCalledOnce();
  await renewPushRegistration(app);
  expect(app.push.subscribe).toHaveBeenCalledOnce();
  vi.spyOn(app.session, 'isSignedIn').mockResolvedValue(true);
  await renewPushRegistration(app);
  expect(app.push.subscribe).toHaveBeenCalledTimes(2);
  // What the shopper no longer allows ends, too.
  app.engagement.mayIdentify.mockResolvedValue(false);
  await renewPushRegistration(app);
  expect(app.push.unsubscribe).toHaveBeenCalledTimes(2);
});

test('whoever signs out leaves no message on the phone, and gets none for which the phone was just made ready', async () => {
  const app = await appWithPush();
  let subscribed = (_: string) => {};
  app.push.subscribe.mockReturnValue(new Promise((resolve) => (subscribed = resolve)));
  const registering = app.run('action:register_for_push');
  await expect.poll(() => app.push.subscribe).toHaveBeenCalled();
  await app.run('action:logout');
  subscribed('address');
  expect((await registering).outcome).toBe('refused');
  expect(app.push.clear).toHaveBeenCalledOnce();
  expect(app.registerPushToken).not.toHaveBeenCalled();
});
