import { UnsecuredJWT } from 'jose';
import { expect, test, vi } from 'vitest';
import { testApp } from '../testing';
import { startSession } from './startSession';
import { TokenRecord } from './tokens';

test('who signs in over somebody else doesn’t get their address', async () => {
  vi.stubGlobal('fetch', async () => new Response());
  const app = await testApp();
  const { store } = app.device;
  const signIn = (sub: string, refreshToken: string) => {
    const token = new UnsecuredJWT({ sub }).encode();
    const tokens = { token, tokenType: 'jwt', refreshToken, tokenJourney: 'sign_in', tokenId: 'id' };
    return startSession(TokenRecord.read(tokens), undefined, app);
  };
  // Whoever has looked around before the sign-in has chosen it for themselves.
  store.write('x-address-id', 'home of Ana');
  for (const refreshToken of ['first', 'second']) await signIn('ana', refreshToken);
  expect(store.read('x-address-id')).toBe('home of Ana');
  await signIn('ben', 'third');
  expect([store.read('x-address-id'), store.read('private_route')]).toEqual([undefined, '/home']);
  expect(await app.session.tokens()).toMatchObject({ refreshToken: 'third' });
  vi.unstubAllGlobals();
});
