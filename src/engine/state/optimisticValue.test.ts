import { expect, test } from 'vitest';
import { insertBelowNewerEdits, isDeclaredOrSetByUser, makeValueWithRollBackIfEdit } from './optimisticValue';
import { Edit, Timeline } from './timeline';

test('a value that the shopper had set before isn’t new, even if a late response has repeated it', () => {
  const timeline = new Timeline();
  const [tuesday, friday] = [new Edit(), new Edit()];
  const first = makeValueWithRollBackIfEdit({ value: 'Monday' }, 'Tuesday', tuesday);
  timeline.startRoundTripForChange([tuesday]).recordResultAndTime('accepted');
  const second = makeValueWithRollBackIfEdit(first, 'Friday', friday);
  const { value, rollBackTo } = insertBelowNewerEdits(second, 'Tuesday', timeline.startRoundTripForRead());
  expect(value).toBe('Friday');
  expect(isDeclaredOrSetByUser({ value: 'Monday', rollBackTo }, 'Tuesday')).toBe(true);
});
