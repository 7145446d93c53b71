/*
 * These tests feed one `RowGroups` successive versions of a list and compare the group ids that
 * each row key gets. Every call replaces the groups that the next call starts from, so the order
 * of calls is part of each test. The helpers named `findGroupIds` flatten the groups into a map
 * from key to id.
 */
import { expect, test } from 'vitest';
import { RowGroups } from './rowGroups';

/**
 * Tests share these elements because an unchanged group is recognized by the identity of its rows,
 * not by their keys.
 */
const all = [...Array(100).keys()].map((index) => <p key={`row ${index}`} />);
const added = [...Array(100).keys()].map((index) => <p key={`new ${index}`} />);

// The number is how many old rows may change groups. In the last case, group 3 would need 3 + 100
// + 1 = 104 rows to keep the last one, but the limit is 64.
test.each([
  ['rows are added at the end', [...all, ...added], 0],
  ['a row is added between others', [...all.slice(0, 40), ...added.slice(0, 1), ...all.slice(40)], 0],
  ['some are added at the top', [...added.slice(0, 20), ...all], 0],
  ['a hundred are added at the top', [...added, ...all], 0],
  ['rows are removed', all.filter((_, index) => index % 3 > 0), 0],
  ['a hundred are added before the last one', [...all.slice(0, -1), ...added, ...all.slice(-1)], 1],
])('rows stay in their groups when %s, and no group gets too large', (_, rows, movedCount) => {
  const groups = new RowGroups();
  const findGroupIds = () =>
    new Map(groups.groupRowsAsBefore(rows).flatMap(({ id, rows }) => rows.map(({ key }) => [key, id])));
  const before = groups.groupRowsAsBefore(all);
  expect(before.map(({ rows }) => rows.length)).toEqual([32, 32, 32, 4]);
  const after = findGroupIds();
  // Removed rows have no new id, so they count as not moved.
  const moved = before.flatMap(({ id, rows }) =>
    rows.map(({ key }) => after.get(key) ?? id).filter((newId) => newId !== id),
  );
  expect(moved).toHaveLength(movedCount);
  expect([...after.keys()]).toEqual(rows.map(({ key }) => key));
  expect(Math.max(...groups.groupRowsAsBefore(rows).map((group) => group.rows.length))).toBeLessThanOrEqual(64);
});

test.each([2, 3])(
  'in %d columns each group begins a line, and at most one line of tiles in each group moves to another',
  (columns) => {
    const groups = new RowGroups();
    const findGroupIds = () =>
      new Map(groups.groupRowsAsBefore(tiles, columns).flatMap(({ id, rows }) => rows.map(({ key }) => [key, id])));
    let tiles = [...all, ...added];
    const before = findGroupIds();
    tiles = [<p key="first" />, ...all.filter((_, index) => index % 7 > 0), ...added.slice(60)];
    const after = findGroupIds();
    const starts = groups
      .groupRowsAsBefore(tiles, columns)
      .map(({ rows }) => tiles.indexOf(rows[0] as (typeof tiles)[0]));
    expect(starts.map((start) => start % columns)).toEqual(starts.map(() => 0));
    // The added tile "first" counts as moved too, since it had no id before.
    const moved = tiles.filter(({ key }) => before.get(key) !== after.get(key));
    expect(moved.length).toBeLessThan(columns * starts.length);
    expect([...after.keys()]).toEqual(tiles.map(({ key }) => key));
  },
);

test.each([0, 20, 99])('twenty rows that are added one by one before row %i join its group', (place) => {
  const groups = new RowGroups();
  const before = groups.groupRowsAsBefore(all);
  for (let count = 1; count <= 20; count++)
    groups.groupRowsAsBefore([...all.slice(0, place), ...added.slice(0, count).reverse(), ...all.slice(place)]);
  // Had the new rows pushed old ones out, the sizes would differ now.
  const after = groups.groupRowsAsBefore(all);
  expect(after.map(({ id, rows }) => [id, rows.length])).toEqual(before.map(({ id, rows }) => [id, rows.length]));
});

test('a group is the same object until one of its rows changes', () => {
  const groups = new RowGroups();
  const before = groups.groupRowsAsBefore(all);
  const after = groups.groupRowsAsBefore([...all.slice(0, 40), ...added, ...all.slice(41)]);
  // Row 40 was in group 1 (rows 32 to 63), so only that group's object is replaced.
  expect(after.filter((group) => before.includes(group)).map(({ id }) => id)).toEqual([0, 2, 3]);
});
