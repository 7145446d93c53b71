/*
 * Checks the messages that tell a developer why a response can't be read, and the warning about a
 * wrong encoding. Each row of the table becomes a Response, and its message is compared in full,
 * so a change of wording, position or shortening fails here.
 */
import { expect, test } from 'vitest';
import { describeInvalidEncoding, explainUnreadableResponse } from './adviceOnUnreadableResponses';

const json = 'application/json; charset=utf-8';
/**
 * The text contains escaped quotes and unbalanced brackets. The scanner must take it as one token,
 * or its depth would be wrong in the rows where something follows the page.
 */
const page = JSON.stringify({
  render: [{ type: 'page', body: [{ text: 'a \\ "b": {c} [d', price: -1.5e3, sold: null }] }],
});
const warning = '<br />\n<b>Warning</b>: Undefined variable $x';
const [told, much] = ['<br /> <b>Warning</b>: Undefined variable $x', 'x'.repeat(300)];

// Lines and columns count from 1. In {"a": 1 "b": 2}, the second key has the index 8, so column 9
// is expected.
test.each<[what: string, type: string | undefined, text: string, fault: string | undefined]>([
  ['a page', json, page, undefined],
  ['one with spaces around it', json, `\n ${page} \n`, undefined],
  [
    'an HTML page',
    'text/html; charset=utf-8',
    '<!doctype html>\n  <title>KeyError</title>',
    'Expected the content type "application/json", found "text/html". The response begins with "<!doctype html> <title>KeyError</title>".',
  ],
  [
    'no content type',
    undefined,
    '{}',
    'Expected the content type "application/json", found none. The response begins with "{}".',
  ],
  ['no content', json, '', 'The response is empty. Send at least {}.'],
  [
    'a warning before the page',
    json,
    `${warning}{"text": "${much}"}`,
    `Invalid JSON at line 1, column 1: "${`${told}{"text": "${much}`.slice(0, 250)}…".`,
  ],
  ['a warning after the page', json, `${page}\n  Warning: late`, 'Invalid JSON at line 2, column 3: "Warning: late".'],
  ['a second page', json, `${page}{}`, `Invalid JSON at line 1, column ${page.length + 1}: "{}".`],
  ['a Python boolean', json, '{"sold": True}', 'Invalid JSON at line 1, column 10: "True}".'],
  ['Python quotes', json, "{'sold': 1}", `Invalid JSON at line 1, column 2: "'sold': 1}".`],
  ['one comma too many', json, '{\n"a": [1, 2,]}', 'Invalid JSON at line 2, column 12: "]}".'],
  ['a missing comma', json, '{"a": 1 "b": 2}', 'Invalid JSON at line 1, column 9: ""b": 2}".'],
  ['half a page', json, '{"a": [1', 'The JSON is incomplete: it ends at line 1, column 9.'],
])('explains why a response with %s can’t be read', (_, type, text, fault) => {
  const response = new Response(text);
  // A Response made from a string gets a text/plain content type by itself, which would spoil the
  // row without one.
  response.headers.delete('content-type');
  if (type) response.headers.set('content-type', type);
  // The method matters for the empty text, which is only a fault in the answer to a GET request.
  const request = { method: 'GET' as const, url: new URL('https://shop.example/api/menu') };
  expect(explainUnreadableResponse({ request, headers: new Headers(), response, text, startedAt: 0 })).toBe(fault);
});

test('warns about a word whose letters are not encoded in UTF-8', () => {
  // Each letter becomes one byte, so "ö" is the single byte 0xF6. UTF-8 doesn't allow it, and the
  // decoder puts U+FFFD in its place.
  const text = new TextDecoder().decode(
    Uint8Array.from('{"text": "Zwei Brötchen, bitte"}', (letter) => letter.charCodeAt(0)),
  );
  expect(describeInvalidEncoding(text)).toEqual(['The response is not encoded in UTF-8: "Br\ufffdtchen,".']);
  expect(describeInvalidEncoding('{"text": "Brötchen"}')).toEqual([]);
});
