/*
 * Feeds successive versions of a keyed list to one `ItemGroups` and compares the group ids that
 * each item gets. The instance remembers its last division, so every test first divides a starting
 * list, then a changed one, and the order of these calls matters.
 */
import { expect, test } from 'vitest';
import { ItemGroups } from './itemGroups';

/**
 * The elements are created once and shared, because a group counts as unchanged only if its items
 * are identical objects.
 */
const all = [...Array(100).keys()].map((index) => <p key={`old ${index}`} />);
const added = [...Array(100).keys()].map((index) => <p key={`new ${index}`} />);

// The number is how many old items change group. In the last case, group 3 holds three old items
// and fills up to 32 with new ones. The other new items start further groups, and the last old
// item joins the final one.
test.each([
  ['items are added at the end', [...all, ...added], 0],
  ['an item is added between others', [...all.slice(0, 40), ...added.slice(0, 1), ...all.slice(40)], 0],
  ['some are added at the top', [...added.slice(0, 20), ...all], 0],
  ['a hundred are added at the top', [...added, ...all], 0],
  ['items are removed', all.filter((_, index) => index % 3 > 0), 0],
  ['a hundred are added before the last one', [...all.slice(0, -1), ...added, ...all.slice(-1)], 1],
])('items stay in their groups when %s, and no group gets too large', (_, items, movedCount) => {
  const groups = new ItemGroups();
  const findGroupIds = () =>
    new Map(groups.divideRowsIntoStableGroups(items).flatMap(({ id, items }) => items.map(({ key }) => [key, id])));
  const before = groups.divideRowsIntoStableGroups(all);
  expect(before.map(({ items }) => items.length)).toEqual([32, 32, 32, 4]);
  const after = findGroupIds();
  // A removed item has no new id, so it falls back to its old one and doesn't count as moved.
  const moved = before.flatMap(({ id, items }) =>
    items.map(({ key }) => after.get(key) ?? id).filter((newId) => newId !== id),
  );
  expect(moved).toHaveLength(movedCount);
  expect([...after.keys()]).toEqual(items.map(({ key }) => key));
  expect(Math.max(...groups.divideRowsIntoStableGroups(items).map((group) => group.items.length))).toBeLessThanOrEqual(
    64,
  );
});

test.each([2, 3])(
  'in %d columns each group begins a row, and at most one row of tiles in each group moves to another',
  (columns) => {
    const groups = new ItemGroups();
    // Reads `tiles` at the time of the call, so assign the list before calling this.
    const findGroupIds = () =>
      new Map(
        groups.divideRowsIntoStableGroups(tiles, columns).flatMap(({ id, items }) => items.map(({ key }) => [key, id])),
      );
    let tiles = [...all, ...added];
    const before = findGroupIds();
    tiles = [<p key="first" />, ...all.filter((_, index) => index % 7 > 0), ...added.slice(60)];
    const after = findGroupIds();
    const starts = groups
      .divideRowsIntoStableGroups(tiles, columns)
      .map(({ items }) => tiles.indexOf(items[0] as (typeof tiles)[0]));
    expect(starts.map((start) => start % columns)).toEqual(starts.map(() => 0));
    // The new tile "first" counts too, since it had no group before.
    const moved = tiles.filter(({ key }) => before.get(key) !== after.get(key));
    expect(moved.length).toBeLessThan(columns * starts.length);
    expect([...after.keys()]).toEqual(tiles.map(({ key }) => key));
  },
);

test.each([0, 20, 99])('twenty items that are added one by one before item %i join its group', (place) => {
  const groups = new ItemGroups();
  const before = groups.divideRowsIntoStableGroups(all);
  // Each new item lands above the previous one and takes over its group. Even 32 + 20 = 52 rows
  // stay below the maximum of 64.
  for (let count = 1; count <= 20; count++)
    groups.divideRowsIntoStableGroups([
      ...all.slice(0, place),
      ...added.slice(0, count).reverse(),
      ...all.slice(place),
    ]);
  const after = groups.divideRowsIntoStableGroups(all);
  expect(after.map(({ id, items }) => [id, items.length])).toEqual(before.map(({ id, items }) => [id, items.length]));
});

test('a group is the same object until one of its items changes', () => {
  const groups = new ItemGroups();
  const before = groups.divideRowsIntoStableGroups(all);
  // Item 40 lies in group 1 (items 32 to 63), so only that group is rebuilt.
  const after = groups.divideRowsIntoStableGroups([...all.slice(0, 40), ...added, ...all.slice(41)]);
  expect(after.filter((group) => before.includes(group)).map(({ id }) => id)).toEqual([0, 2, 3]);
});
