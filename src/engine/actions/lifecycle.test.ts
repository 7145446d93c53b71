/*
 * Gives the same answer twice to one collection and reads it back by moment.
 */
import { expect, test } from 'vitest';
import { LifecycleActions } from './lifecycle';
import { ActionItem, emptyResult } from './response';

test('a lifecycle action that several answers ask for is kept once', () => {
  const actions = new LifecycleActions();
  // Builds new items on each call, so the second ones can be recognised only by their content, not
  // by identity.
  const answer = () => ({
    ...emptyResult,
    onPageClosed: ['1', '2'].map((id) => ActionItem.read({ action: '/seen', parameters: { id } })),
  });
  actions.add(answer());
  actions.add(answer());
  expect(actions.at('onPageClosed').map(({ parameters }) => parameters.id)).toEqual(['1', '2']);
  expect(actions.at('onAppPaused')).toEqual([]);
});
