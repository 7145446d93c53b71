/*
 * Checks the name under which a call is logged, and the capitals of titles.
 */
import { expect, test } from 'vitest';
import { ContextDataStore } from '../state/contextData';
import { itemCall } from './call';
import { interactionKind, titleCaseWords } from './interactions';
import { ActionItem } from './response';

// The prefix 'action:' wins over the index, and the index over the type. The prefix is
// case-sensitive, so 'Action:logout' falls through to the generic kind.
test.each([
  ['action:load_page', 'navigation', {}, 'action:load_page'],
  ['action:load_page', 'get', { index: '1' }, 'action:load_page'],
  ['/offers', 'navigation', { index: '1' }, 'action:load_fragment'],
  ['/offers', 'navigation', {}, 'action:open_page'],
  ['/offers', 'post', {}, 'action:generic_use_case'],
  ['Action:logout', 'get', {}, 'action:generic_use_case'],
])('%s as %s with %j counts as %s', (action, type, parameters, kind) => {
  const call = itemCall(ActionItem.read({ action, type, parameters }), new ContextDataStore());
  expect(interactionKind(call)).toBe(kind);
});

test('words get capitals and keep their blanks', () => {
  // Two blanks in a row give an empty word, which the join turns back into both blanks.
  expect(titleCaseWords('my  ORDERS page ')).toBe('My  Orders Page ');
});
