/*
 * Checks that the rollback chain keeps the shopper's own values when a response repeats one of
 * them.
 */
import { expect, test } from 'vitest';
import {
  createValueWithRollBackIfEdit,
  insertIntoRollBackChain,
  isDeclaredOrEarlierUserValue,
} from './optimisticValue';
import { Edit, Timeline } from './timeline';

test('a value that the shopper had set before isn’t new, even if a late response has repeated it', () => {
  const timeline = new Timeline();
  const [tuesday, friday] = [new Edit(), new Edit()];
  const first = createValueWithRollBackIfEdit({ value: 'Monday' }, 'Tuesday', tuesday);
  timeline.createRoundTripForChange([tuesday]).recordResult('accepted');
  const second = createValueWithRollBackIfEdit(first, 'Friday', friday);
  const { value, rollBackTo } = insertIntoRollBackChain(second, 'Tuesday', timeline.createRoundTripForRead());
  expect(value).toBe('Friday');
  // Values of responses don't count in this check. It only succeeds because the chain still holds
  // Tuesday as an edit.
  expect(isDeclaredOrEarlierUserValue({ value: 'Monday', rollBackTo }, 'Tuesday')).toBe(true);
});
