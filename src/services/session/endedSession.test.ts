/*
 * Drives sign-outs and sign-ins through a test app and checks what is left for the shopper: the
 * message on the next page, the parameters of its sign-in button, and the inputs of the form.
 * `createShopper` puts a shopper on the cart page and returns helpers that share the app's stores
 * and one spy on the messages. `press` answers the last recorded message, so it has to follow
 * `nextPageMessages`.
 */
import { UnsecuredJWT } from 'jose';
import { afterEach, expect, test, vi } from 'vitest';
import { ComponentRegistry } from '../../engine/nodes/componentRegistry';
import { createStandaloneScope } from '../../engine/pages/testing';
import { testApp } from '../testing';
import { offerSignInAfterSessionEnd } from './endedSession';
import { takeStoredForm } from './storedForm';
import { saveTokensAndShopperId } from './tokens';

/**
 * An unsigned token is enough, because `readClaims` decodes the payload without checking a
 * signature. `sub` decides whose form is restored.
 */
const tokens = (tokenJourney: string, sub = 'ana') => {
  const token = new UnsecuredJWT({ sub, exp: Date.now() / 1000 + 3600 }).encode();
  return { token, tokenType: 'jwt', refreshToken: 'refresh', tokenJourney, tokenId: 'id' };
};

/** Creates a shopper on the cart page. Their tokens come from this journey. */
async function createShopper(journey: string) {
  const app = await testApp();
  // Answers requests such as the revocation of tokens with an empty response of status 200, so
  // that the sign-out needs no network.
  vi.stubGlobal('fetch', async () => new Response());
  app.sections.readAfterDueRefresh.mockResolvedValue({
    tenant: 'shop',
    client_id: 'app',
    journeys: { new: 'sign_up_' },
  });
  app.navigation.openPageUnlessJustOpened({ path: '/cart', address: '/cart?step=2', parameters: {} });
  const show = vi.spyOn(app.messages, 'showOrPostpone').mockReturnValue();
  return {
    ...app,
    signIn: (name?: string) => saveTokensAndShopperId(app.device, tokens(journey, name)),
    startJourney: (name: string) => app.run('action:open_oauth_journey', { journey: name, 'additional-shop': '7' }),
    /** The messages on the next page, with the parameters of the button that signs in. */
    async nextPageMessages() {
      // Forgets the messages of earlier pages, so that the result contains only what this page
      // shows.
      show.mockClear();
      if (app.device.store.read('persistent:ended_session')) await offerSignInAfterSessionEnd(app);
      // The sign-in button is `actions[1]`, because `offerSignInAfterSessionEnd` passes the
      // dismiss button first.
      return show.mock.calls.map(([{ message, actions }]) => [message, actions?.[1]?.parameters]);
    },
    press(button: 'dismiss' | 'signIn') {
      // The defaults make a press do nothing if no message was shown. `run` must get the very
      // object that was offered, because it compares the pressed button with `signIn` by identity.
      const [{ actions: [dismiss, signIn] = [] } = {}, { run } = {}] = show.mock.lastCall ?? [];
      const pressed = button === 'signIn' ? signIn : dismiss;
      if (pressed) run?.(pressed);
    },
  };
}

afterEach(() => void vi.unstubAllGlobals());

const message = 'You have been signed out. Sign in to see your cart again.';

test('says that the session has ended until the shopper has answered, and offers the same sign-in', async () => {
  const { run, nextPageMessages, press, startJourney, signIn } = await createShopper('sign_up_US');
  // The first journey led to another one, on which the shopper created an account.
  for (const journey of ['sign_in_', 'sign_up_']) await startJourney(journey);
  await signIn();
  await run('action:logout', { isEnded: 'true' });
  // These are the parameters of the first journey. `sign_up_` is listed in the settings, so it
  // doesn't replace them, and the tokens' journey `sign_up_US` is only a fallback.
  const signInParameters = { journey: 'sign_in_', 'additional-shop': '7', redirectPath: '/cart?step=2' };
  for (let page = 0; page < 2; page++) expect(await nextPageMessages()).toEqual([[message, signInParameters]]);
  press('dismiss');
  expect(await nextPageMessages()).toEqual([]);
});

test('offers the journey of the tokens if no sign-in parameters are stored', async () => {
  const { run, nextPageMessages, signIn } = await createShopper('sign_in_US');
  await signIn();
  await run('action:logout', { isEnded: 'true' });
  expect(await nextPageMessages()).toEqual([[message, { journey: 'sign_in_US', redirectPath: '/cart?step=2' }]]);
});

test('says nothing after an ordinary sign-out, or if the shopper is signed in again', async () => {
  const { run, nextPageMessages, signIn } = await createShopper('sign_in_US');
  await signIn();
  await run('action:logout');
  expect(await nextPageMessages()).toEqual([]);
  await signIn();
  await run('action:logout', { isEnded: 'true' });
  await signIn();
  // The first page finds a signed-in shopper and forgets the ended session. The second page shows
  // that nothing is left of it.
  for (let page = 0; page < 2; page++) expect(await nextPageMessages()).toEqual([]);
});

type Phone = Awaited<ReturnType<typeof createShopper>>;
const endSession = ({ run }: Phone) => run('action:logout', { isEnded: 'true' });

// `size` is the number of restored inputs: 1 if Ana signs in again while her form is still stored,
// otherwise 0.
test.each<[who: string, happens: (phone: Phone) => Promise<unknown>, size: number]>([
  ['Ana, who signs in again', async (phone) => [await endSession(phone), await phone.signIn()], 1],
  [
    'Ana, who signs in from the dialog',
    async (phone) => [
      await endSession(phone),
      await phone.nextPageMessages(),
      phone.press('signIn'),
      await phone.signIn(),
    ],
    1,
  ],
  ['a guest', endSession, 0],
  ['Ben', async (phone) => [await endSession(phone), await phone.signIn('ben')], 0],
  [
    'Ana, who has closed the dialog',
    async (phone) => [
      await endSession(phone),
      await phone.nextPageMessages(),
      phone.press('dismiss'),
      await phone.signIn(),
    ],
    0,
  ],
  ['Ana, who has signed out herself', async (phone) => [await phone.run('action:logout'), await phone.signIn()], 0],
])('restores the inputs of Ana only for Ana: %s', async (_, happens, size) => {
  const phone = await createShopper('sign_in_US');
  const { device, currentPageScope } = phone;
  const scope = createStandaloneScope({ components: new ComponentRegistry() });
  const state = scope.states.takeOverOrCreateStateForNode({
    id: 'pizza',
    keepState: false,
    contextData: [{ path: 'size', value: 'small' }],
  });
  scope.states.keepStateWhileMounted(state);
  // Differs from the initial 'small', so the scope holds one input that the shopper has changed.
  state.set('size', 'large');
  // The inputs are read from this scope when the session ends, so it must be in place before
  // `happens` runs.
  currentPageScope.mockReturnValue(scope);
  await phone.signIn();
  await happens(phone);
  // The order of these three checks matters: asking for another page must not use up the form, and
  // the right page gets it only once.
  expect(takeStoredForm('/home', device)).toBeUndefined();
  expect(takeStoredForm('/cart?step=2', device)?.entries ?? []).toHaveLength(size);
  expect(takeStoredForm('/cart?step=2', device)).toBeUndefined();
});
