/*
 * Checks which URLs on a shop's host count as the manual or the sign-in, for different sign-in
 * addresses in the environment.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { isGalleryOrSignIn } from './serviceWorkerPages';

afterEach(() => vi.unstubAllEnvs());

// In the third row, the sign-in has another host, so "/login" on the shop's own host is an
// ordinary page.
test.each<[server: string, page: string, isForeign: boolean]>([
  ['/login/{tenant}/', '/login/shop/sign_in/oauth2/v2.0/authorize?state=1', true],
  ['https://shop.example/login/{tenant}/', '/login/shop/password', true],
  ['https://login.shop.example/{tenant}/', '/login', false],
  ['/login/{tenant}/', '/product?id=cola', false],
  ['/login/{tenant}/', '/gallery/button', true],
  ['', '/product?id=cola', false],
])('with sign-in at %s, whether %s belongs to the manual or the sign-in: %s', (server, page, isForeign) => {
  vi.stubEnv('VITE_AUTHORIZATION_SERVER', server);
  expect(isGalleryOrSignIn(`https://shop.example${page}`)).toBe(isForeign);
});
