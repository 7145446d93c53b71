/*
 * Checks what developers can see of network traffic: secret values must be masked in objects,
 * lists, JSON texts and URLs, and the log must stay short.
 */
import { expect, test } from 'vitest';
import type { Exchange } from '../network/parts';
import { masked, RequestLog } from './requestLog';

// The last row is the counterexample: "token" in plain prose is no key, so the text stays as it
// is.
test.each([
  [
    { 'x-token': 'abc', authorization: 'Bearer abc', accept: 'json' },
    { 'x-token': '•••', authorization: '•••', accept: 'json' },
  ],
  [
    { list: [{ refresh_token: 'abc' }], encrypted_client_secret: 'abc' },
    { list: [{ refresh_token: '•••' }], encrypted_client_secret: '•••' },
  ],
  ['{"render":[{"password":"abc"}]}', '{"render":[{"password":"•••"}]}'],
  ['https://shop.example/oauth/redirect?code=abc&state=1', 'https://shop.example/oauth/redirect?code=•••&state=1'],
  ['A token of love', 'A token of love'],
])('developers see of %j only %j', (value, seen) => {
  expect(masked<unknown>(value)).toEqual(seen);
});

test('the log keeps the latest requests, without hidden fields', () => {
  const log = new RequestLog();
  // 51 requests are one more than the limit of 50, so the last one pushes out "/1", and "/2"
  // becomes the oldest.
  for (let count = 1; count <= 51; count++) {
    const request = {
      method: 'POST',
      address: new URL(`https://shop.example/${count}`),
      form: { pin: '1234' },
      secretKeys: ['pin'],
    } as const;
    log.record({
      request,
      headers: new Headers(),
      response: new Response(),
      text: '',
      startedAt: 0,
    } satisfies Exchange);
  }
  expect([log.entries.length, log.entries[0]?.url]).toEqual([50, 'https://shop.example/2']);
  expect(JSON.stringify(log.entries)).not.toContain('1234');
});
