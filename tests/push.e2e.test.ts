import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { orderWine, startShop } from './shop';

let shop: Awaited<ReturnType<typeof startShop>>;

beforeAll(async () => {
  shop = await startShop();
});
afterAll(() => shop?.close());

/** Opens the app on a phone that can receive simulated push messages. */
async function openAppWithPush(link: string) {
  const context = await shop.phoneWithServiceWorker();
  const page = await context.newPage();
  const tools = await context.newCDPSession(page);
  const registration = new Promise<string>((resolve) => {
    tools.on('ServiceWorker.workerVersionUpdated', ({ versions }) => {
      const active = versions.find(({ status }) => status === 'activated');
      if (active) resolve(active.registrationId);
    });
  });
  await tools.send('ServiceWorker.enable');
  await page.goto(shop.address + link);
  const registrationId = await registration;
  return {
    context,
    page,
    receive: (message: unknown) => {
      const data = typeof message === 'string' ? message : JSON.stringify(message);
      return tools.send('ServiceWorker.deliverPushMessage', { origin: shop.address, registrationId, data });
    },
  };
}

test('a push message appears as a banner while the app is open, and its button opens the order', async () => {
  const { page, receive } = await openAppWithPush('/');
  await orderWine(page, shop.address);
  await page.getByText('Back to the shop').tap();
  await page.getByText('Popular now').waitFor();

  await receive({ t: 'See the order', a: 'The courier has left', uri: '/thanks?number=1' });
  await page.getByText('The courier has left').waitFor();
  await page.getByRole('button', { name: 'See the order' }).tap();
  await page.getByText('Thank you!').waitFor();
});

/**
 * Browsers without a screen show no notifications. So the test replaces the functions that show them, and simulates
 * taps.
 */
interface ShownNotification {
  readonly title: string;
  readonly body: string;
  readonly data: unknown;
}
interface TestWorker {
  shown: ShownNotification[];
  opened: string[];
  registration: { showNotification(title: string, options: Omit<ShownNotification, 'title'>): Promise<void> };
  clients: { openWindow(address: string): Promise<null> };
}

const createMessage = (link?: string) => ({
  notification: { title: 'Hello', body: 'From the shop' },
  data: { ab_uri: link },
});
const invalidMessages = [
  '',
  'Hello',
  'null',
  '[]',
  { t: 7 },
  { a: 'No title' },
  { notification: 'x' },
  { t: 'x', uri: {} },
];

test('push messages appear as notifications while the app is closed, and a tap opens their page', async () => {
  const { context, page, receive } = await openAppWithPush('/');
  await page.goto('about:blank');
  const [worker] = context.serviceWorkers();
  await worker?.evaluate(() => {
    const self = globalThis as unknown as TestWorker;
    Object.assign(self, { shown: [], opened: [] });
    self.registration.showNotification = async (title, { body, data }) => void self.shown.push({ title, body, data });
    self.clients.openWindow = async (address) => {
      self.opened.push(address);
      return null;
    };
  });
  const links = ['/product?id=cola', undefined, 'action:logout', 'https://elsewhere.example/', '//elsewhere.example'];
  for (const message of [...invalidMessages, ...links.map(createMessage)]) await receive(message);
  const shown = () => worker?.evaluate(() => (globalThis as unknown as TestWorker).shown);
  await expect.poll(shown).toHaveLength(links.length);
  expect((await shown())?.[0]).toMatchObject({ title: 'Hello', body: 'From the shop' });

  const tap = (notifications: ShownNotification[] = []) =>
    worker?.evaluate((notifications) => {
      for (const notification of notifications) {
        const event = new Event('notificationclick');
        Object.assign(event, { notification: { ...notification, close() {} }, waitUntil() {} });
        globalThis.dispatchEvent(event);
      }
    }, notifications);
  await tap(await shown());
  const opened = () => worker?.evaluate(() => (globalThis as unknown as TestWorker).opened);
  const product = `${shop.address}/product?id=cola&mediaSource=pushNotification`;
  await expect.poll(opened).toEqual([product, '/', '/', '/', '/']);

  await page.goto(`${shop.address}/cart`);
  await page.getByText('Your cart is empty').waitFor();
  await tap((await shown())?.slice(0, 1));
  await page.getByText('Goes well with it').waitFor();
});

test('after an order, the app subscribes to push messages and sends the subscription to the message service', async () => {
  // Enables the dialog that asks for permission to track the shopper. Other tests skip it.
  vi.stubEnv('SHOP_QUIET', '');
  const phone = await shop.phoneWithServiceWorker();
  await phone.grantPermissions(['notifications'], { origin: shop.address });
  // The test browser has no push service, so the subscription is simulated.
  await phone.addInitScript(() => {
    const subscription = { toJSON: () => ({ endpoint: 'https://push.example/1' }) };
    PushManager.prototype.subscribe = async () => subscription as PushSubscription;
  });
  const page = await phone.newPage();
  const sentBodies: string[] = [];
  page.on('request', (request) => void sentBodies.push(request.postData() ?? ''));
  await page.goto(shop.address);
  await page.getByRole('button', { name: 'Allow', exact: true }).tap();
  // The app asks the next question after the shopper has visited another page.
  await page.getByRole('button', { name: 'Categories' }).tap();
  await page.getByRole('heading', { name: 'Categories' }).waitFor();
  await page.getByRole('button', { name: 'Home' }).last().tap();
  await page.getByRole('button', { name: 'Allow all' }).tap();
  await page.evaluate(() => navigator.serviceWorker.ready);
  await orderWine(page, shop.address);
  await expect
    .poll(() => sentBodies.find((text) => text.includes('registerPushToken')))
    .toContain('https://push.example/1');
});
