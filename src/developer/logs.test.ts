/*
 * Checks that both developer logs keep just the latest 50 entries and contain none of the secrets
 * passed in, and that each action gets the right name. The request log is filled by hand, while
 * the event log listens to a test app that runs real actions.
 */
import { expect, test } from 'vitest';
import { createActionCallFromItem } from '../engine/actions/actionCall';
import { ActionItem } from '../engine/actions/response';
import { ContextDataStore } from '../engine/state/contextDataStore';
import { testApp } from '../services/testing';
import { EventLog } from './eventLog';
import { RequestLog } from './requestLog';

/**
 * The tests look for its beginning, "eyJ", to find out whether any of it got into a log.
 */
const secret = 'eyJhbGciOi.eyJzdWIi.c2ln';

test('the request log has the latest requests, also those without a response, and no secrets', () => {
  const log = new RequestLog();
  // With 51 requests, one more than the log holds, the first is dropped and the list begins with
  // /2.
  for (let count = 1; count <= 51; count++) {
    // Secrets sit in the query, a form field, a header and the response. The field `pin` is
    // declared in `secretKeys`.
    log.record({
      request: {
        method: 'POST',
        url: new URL(`https://shop.example/${count}?token=${secret}`),
        form: { pin: 'xyz' },
        secretKeys: ['pin'],
      },
      headers: new Headers({ 'x-token': secret }),
      response: count === 51 ? undefined : Response.json({}),
      text: JSON.stringify({ refresh_token: 'abc' }),
      startedAt: 0,
    });
  }
  expect([log.entries.length, log.entries[0]?.url]).toEqual([50, 'https://shop.example/2?token=•••']);
  expect(log.entries.at(-1)?.statusCode).toBe(-1);
  expect(JSON.stringify(log.entries)).not.toMatch(/xyz|abc|eyJ/);
});

test('the event log has the latest actions, and no secrets', async () => {
  const log = new EventLog();
  // `record` can be passed on without its log, because it is an arrow function and keeps its
  // `this`.
  const app = await testApp({}, log.record);
  for (let call = 0; call <= 50; call++) {
    await app.run(`/call?code=${secret}`, { pin: 'xyz', password: 'abc', call: `${call}` }, 'post', {
      secretKeys: ['pin'],
    });
  }
  // The calls run from 0 to 50, so call 0 is dropped. `detail` is JSON text and has to be parsed
  // first.
  expect(log.entries.map(({ detail }) => JSON.parse(detail).call)).toEqual(
    Array.from({ length: 50 }, (_, index) => `${index + 1}`),
  );
  expect(JSON.stringify(log.entries)).not.toMatch(/xyz|abc|eyJ/);
  // Masking must only affect the log: the backend still gets the real values.
  expect(app.backendRequests()[0]?.parameters).toMatchObject({ pin: 'xyz', password: 'abc' });
});

// The prefix "action:" decides first, then pagination, which `index` brings about here, and then
// the type. The prefix is case-sensitive, so "Action:logout" counts as a request.
test.each([
  ['action:load_page', 'navigation', {}, 'action:load_page'],
  ['action:load_page', 'get', { index: '1' }, 'action:load_page'],
  ['/offers', 'navigation', { index: '1' }, 'action:load_fragment'],
  ['/offers', 'navigation', {}, 'action:open_page'],
  ['/offers', 'post', {}, 'action:generic_use_case'],
  ['Action:logout', 'get', {}, 'action:generic_use_case'],
])('the event log names the action %s of the type %s with %j: %s', (action, type, parameters, name) => {
  const log = new EventLog();
  log.record(
    createActionCallFromItem(ActionItem.read({ action, type, parameters }), new ContextDataStore()),
    new Date(),
  );
  expect(log.entries[0]?.name).toBe(name);
});
