import { UnsecuredJWT } from 'jose';
import { afterEach, expect, test, vi } from 'vitest';
import { testApp } from '../testing';
import { tellOfEnd } from './endedSession';
import { saveTokens } from './tokens';

const tokens = (tokenJourney: string) => {
  const token = new UnsecuredJWT({ sub: 'ana', exp: Date.now() / 1000 + 3600 }).encode();
  return { token, tokenType: 'jwt', refreshToken: 'refresh', tokenJourney, tokenId: 'id' };
};

/** Somebody in the cart whose tokens come from this journey. */
async function shopper(journey: string) {
  const app = await testApp();
  vi.stubGlobal('fetch', async () => new Response());
  app.sections.read.mockResolvedValue({ tenant: 'shop', client_id: 'app', journeys: { new: 'sign_up_' } });
  app.navigation.push({ path: '/cart', address: '/cart?step=2', parameters: {} });
  const show = vi.spyOn(app.messages, 'show').mockReturnValue();
  return {
    ...app,
    signIn: () => saveTokens(app.device, tokens(journey)),
    leaveFor: (name: string) => app.run('action:open_oauth_journey', { journey: name, 'additional-shop': '7' }),
    /** What the app says on the next page, each time with the button that signs in. */
    async said() {
      show.mockClear();
      if (app.device.store.read('persistent:ended_session')) await tellOfEnd(app);
      return show.mock.calls.map(([{ message, actions }]) => [message, actions?.[1]?.parameters]);
    },
    press: () => show.mock.lastCall?.[1]?.({ action: '', type: '', parameters: {} }),
  };
}

afterEach(() => void vi.unstubAllGlobals());

const message = 'You have been signed out. Sign in to see your cart again.';

test('a shopper whose session has ended reads so until they have answered, and comes back by the way that they know', async () => {
  const { run, said, press, leaveFor, signIn } = await shopper('sign_up_US');
  // Their way led on to another journey, on which they made an account.
  for (const journey of ['sign_in_', 'sign_up_']) await leaveFor(journey);
  await signIn();
  await run('action:logout', { isEnded: 'true' });
  const way = { journey: 'sign_in_', 'additional-shop': '7', redirectPath: '/cart?step=2' };
  for (let page = 0; page < 2; page++) expect(await said()).toEqual([[message, way]]);
  press();
  expect(await said()).toEqual([]);
});

test('whoever signed in before the app remembered how finds the same journey', async () => {
  const { run, said, signIn } = await shopper('sign_in_US');
  await signIn();
  await run('action:logout', { isEnded: 'true' });
  expect(await said()).toEqual([[message, { journey: 'sign_in_US', redirectPath: '/cart?step=2' }]]);
});

test('nobody is told who has signed out by themselves, or is signed in again', async () => {
  const { run, said, signIn } = await shopper('sign_in_US');
  await signIn();
  await run('action:logout');
  expect(await said()).toEqual([]);
  await signIn();
  await run('action:logout', { isEnded: 'true' });
  await signIn();
  for (let page = 0; page < 2; page++) expect(await said()).toEqual([]);
});
