import { afterEach, expect, test, vi } from 'vitest';
import { isNeitherGalleryNorSignIn } from './serviceWorkerPages';

afterEach(() => vi.unstubAllEnvs());

test.each<[server: string, page: string, isOfTheApp: boolean]>([
  ['/login/{tenant}/', '/login/shop/sign_in/oauth2/v2.0/authorize?state=1', false],
  ['https://shop.example/login/{tenant}/', '/login/shop/password', false],
  ['https://login.shop.example/{tenant}/', '/login', true],
  ['/login/{tenant}/', '/product?id=cola', true],
  ['/login/{tenant}/', '/gallery/button', false],
  ['', '/product?id=cola', true],
])('with sign-in at %s, whether %s is a page of the app: %s', (server, page, isOfTheApp) => {
  vi.stubEnv('VITE_AUTHORIZATION_SERVER', server);
  expect(isNeitherGalleryNorSignIn(`https://shop.example${page}`)).toBe(isOfTheApp);
});
