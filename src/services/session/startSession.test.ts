/*
 * Signs shoppers in and out of a test app, and checks what passes from one session to the next.
 * `signIn` sends a token with the given `sub` through `startSession`, which compares it with the
 * stored one to detect another shopper. `deleteShopperData` plays the sign-out.
 */
import { UnsecuredJWT } from 'jose';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CallQueue } from '../../engine/actions/callQueue';
import { DebouncedChange } from '../../engine/actions/debouncedChange';
import { PageOutbox } from '../../engine/actions/pageOutbox';
import { readValuesIdentifyingShopperAndStore } from '../../platform/settings';
import { delay } from '../../platform/timeLimits';
import { testApp } from '../testing';
import { deleteShopperData } from './signOut';
import { startSession } from './startSession';
import { TokenRecord } from './tokens';

// Requests such as the revoking of tokens get an empty success. Each needs its own `Response`,
// because a body can be read only once.
beforeEach(() => void vi.stubGlobal('fetch', async () => new Response()));
afterEach(() => void vi.unstubAllGlobals());

async function createPhone() {
  const app = await testApp();
  const signIn = (sub: string, refreshToken = 'refresh') => {
    const token = new UnsecuredJWT({ sub }).encode();
    const tokens = { token, tokenType: 'jwt', refreshToken, tokenJourney: 'sign_in', tokenId: 'id' };
    return startSession(TokenRecord.read(tokens), undefined, app);
  };
  return { app, signIn };
}

test('deletes the address when another shopper signs in', async () => {
  const { app, signIn } = await createPhone();
  const { store } = app.device;
  // An address that was chosen before the sign-in belongs to the same shopper.
  store.write('x-address-id', 'home of Ana');
  // The first sign-in finds no earlier tokens and the second finds the same `sub`, so neither
  // clears the settings.
  for (const refreshToken of ['first', 'second']) await signIn('ana', refreshToken);
  expect(store.read('x-address-id')).toBe('home of Ana');
  await signIn('ben', 'third');
  // The address goes, but the route stays, because `replaceSession` clears the settings with
  // `keepConfiguration`.
  expect([store.read('x-address-id'), store.read('private_route')]).toEqual([undefined, '/home']);
  expect(await app.session.readStoredTokens()).toMatchObject({ refreshToken: 'third' });
});

test.each([
  ['ana', 'sent'],
  ['ben', 'refused'],
])('when %s signs in next, an unsent change of Ana is %s', async (next, outcome) => {
  const { app, signIn } = await createPhone();
  // The last argument lets the queue find out who is signed in, and thus whether a waiting change
  // still belongs to that shopper.
  const queue = new CallQueue(
    async () => [],
    app.report,
    () => readValuesIdentifyingShopperAndStore(app.device.store),
  );
  const page = new PageOutbox(queue);
  const outcomes: string[] = [];
  await signIn('ana');
  const message = { run: () => outcomes.push('sent'), onRefused: () => outcomes.push('refused') };
  // The delay of a minute keeps the change pending through the sign-out and the next sign-in,
  // until `sendPendingChanges` ends the wait.
  new DebouncedChange(page).send(message, 60_000);
  await deleteShopperData(app);
  await signIn(next);
  page.sendPendingChanges();
  expect(outcomes).toEqual([outcome]);
});

test('a sign-out reports tokens that can’t be deleted, even if another step takes longer', async () => {
  const { app, signIn } = await createPhone();
  await signIn('ana');
  vi.spyOn(app.device.secrets, 'remove').mockRejectedValue(new Error('The storage is locked.'));
  // The deletion of the tokens fails while this step still runs. `deleteShopperData` must handle
  // that rejection at once, and still wait for the slower step without rejecting itself.
  vi.spyOn(app.device.fileCache, 'deleteAllAndRefuseOlder').mockReturnValue(delay(50));
  await deleteShopperData(app);
  expect(app.report).toHaveBeenCalledWith(new Error('The tokens can’t be deleted.'));
});
