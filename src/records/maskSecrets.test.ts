/*
 * Runs maskSecrets on objects, whole and cut-off JSON, URLs and plain sentences, and compares each
 * result with the expected masked value.
 */
import { expect, test } from 'vitest';
import { maskSecrets } from './maskSecrets';

// JSON that ends in `"acce` fails to parse, so the name patterns mask it instead. In the last row
// the closing parenthesis disappears, because a parameter's value runs on to the next `&`, `#`,
// quote or space.
test.each([
  [
    { 'x-token': 'abc', authorization: 'Bearer abc', accept: 'json' },
    { 'x-token': '•••', authorization: '•••', accept: 'json' },
  ],
  [
    { list: [{ refresh_token: 'abc' }], encrypted_client_secret: 'abc' },
    { list: [{ refresh_token: '•••' }], encrypted_client_secret: '•••' },
  ],
  [
    { tokens: { color: 'blue', access_token: 'abc' }, showPasswordText: 'Show', devKey_android: 'abc' },
    { tokens: { color: 'blue', access_token: '•••' }, showPasswordText: 'Show', devKey_android: '•••' },
  ],
  ['{"render":[{"password":"abc"}]}', '{"render":[{"password":"•••"}]}'],
  ['{"id":"7","refresh_token": "a b","acce', '{"id":"7","refresh_token": "•••","acce'],
  ['{"next":"/redirect?code=abc&x=1","acce', '{"next":"/redirect?code=•••&x=1","acce'],
  ['https://shop.example/oauth/redirect?code=abc&state=1', 'https://shop.example/oauth/redirect?code=•••&state=1'],
  ['A token of love', 'A token of love'],
  ['Refused: eyJhbGciOi.eyJzdWIi.abc (refresh_token=abc)', 'Refused: ••• (refresh_token=•••'],
])('masks the secrets in %j: %j', (value, seen) => {
  // Masking builds new objects, so they are compared by content.
  expect(maskSecrets<unknown>(value)).toEqual(seen);
});
