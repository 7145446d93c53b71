import { expect, test } from 'vitest';
import type { Exchange } from '../network/parts';
import { RequestLog } from './requestLog';

test('the log keeps the latest requests, without hidden fields', () => {
  const log = new RequestLog();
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
