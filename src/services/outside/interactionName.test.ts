/*
 * Builds calls with the real `createCallAndExtendLaterRequests` and checks the names their waiting
 * times get for the locale CO and es.
 */
import { expect, test } from 'vitest';
import { createCallAndExtendLaterRequests } from '../../engine/actions/actionCall';
import { ContextDataStore } from '../../engine/state/contextDataStore';
import { createInteractionNameWithCountry, startCallTimers } from './interactionName';

// The untidy names are intended results. Without a path, the URL itself becomes the title, so its
// underscore stays. For "/store/best-sellers", dashes become spaces but slashes vanish, which
// joins the first two words: "storebest sellers".
test.each([
  ['action:load_page', { path: '/my-ORDERS' }, 'CO_load_page_My Orders'],
  ['action:load_page', {}, 'CO_load_page_Action:load_page'],
  ['action:logout', {}, 'CO_action:logout'],
  ['https://shop.example/cart', { path: '/my_cart' }, 'CO_my cart'],
  ['/store/best-sellers', { index: '1' }, 'CO_load_page_Storebest Sellers'],
  ['https://shop.example/api/CO/es/store/deals?page=2', { pageLoadingInteraction: 'true' }, 'CO_load_page_Store Deals'],
])('names the interaction for %s with %j', (url, parameters, name) => {
  const call = createCallAndExtendLaterRequests({ type: 'get', url }, parameters, new ContextDataStore());
  expect(createInteractionNameWithCountry(call, 'load_page', { country: 'CO', language: 'es' })).toBe(name);
});

test('measures the loading of a page under two names', () => {
  const running = new Set<string>();
  const measure = (name: string) => {
    running.add(name);
    return () => void running.delete(name);
  };
  const call = createCallAndExtendLaterRequests(
    { type: 'get', url: 'action:load_page' },
    { path: '/home_page' },
    new ContextDataStore(),
  );
  const stop = startCallTimers(call, { country: 'CO', language: 'es' }, measure);
  // A Set keeps the order of insertion, so this also checks that `loading_time` starts before
  // `load_page`.
  expect([...running]).toEqual(['CO_loading_time_Home Page', 'CO_load_page_Home Page']);
  stop();
  expect(running.size).toBe(0);
});
