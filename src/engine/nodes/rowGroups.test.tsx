import { expect, test } from 'vitest';
import { RowGroups } from './rowGroups';

const all = [...Array(100).keys()].map((place) => <p key={`row ${place}`} />);
const added = [...Array(100).keys()].map((place) => <p key={`new ${place}`} />);

test.each([
  ['rows come at the end', [...all, ...added], 0],
  ['a row comes between others', [...all.slice(0, 40), ...added.slice(0, 1), ...all.slice(40)], 0],
  ['some come above all', [...added.slice(0, 20), ...all], 0],
  ['hundreds come above all', [...added, ...all], 0],
  ['rows go', all.filter((_, index) => index % 3 > 0), 0],
  ['hundreds come before the last one', [...all.slice(0, -1), ...added, ...all.slice(-1)], 1],
])('rows stay in their groups when %s, and no group grows without end', (_, rows, moved) => {
  const groups = new RowGroups();
  const homes = () =>
    new Map(groups.divideIntoStableGroups(rows).flatMap(({ id, rows }) => rows.map(({ key }) => [key, id])));
  const before = groups.divideIntoStableGroups(all);
  expect(before.map(({ rows }) => rows.length)).toEqual([32, 32, 32, 4]);
  const after = homes();
  const left = before.flatMap(({ id, rows }) =>
    rows.map(({ key }) => after.get(key) ?? id).filter((now) => now !== id),
  );
  expect(left).toHaveLength(moved);
  expect([...after.keys()]).toEqual(rows.map(({ key }) => key));
  expect(Math.max(...groups.divideIntoStableGroups(rows).map((group) => group.rows.length))).toBeLessThanOrEqual(64);
});

test.each([2, 3])('in %d columns each group begins a line, and no more than a line’s tiles leave theirs', (columns) => {
  const groups = new RowGroups();
  const homes = () =>
    new Map(groups.divideIntoStableGroups(tiles, columns).flatMap(({ id, rows }) => rows.map(({ key }) => [key, id])));
  let tiles = [...all, ...added];
  const before = homes();
  tiles = [<p key="first" />, ...all.filter((_, index) => index % 7 > 0), ...added.slice(60)];
  const after = homes();
  const starts = groups
    .divideIntoStableGroups(tiles, columns)
    .map(({ rows }) => tiles.indexOf(rows[0] as (typeof tiles)[0]));
  expect(starts.map((start) => start % columns)).toEqual(starts.map(() => 0));
  const left = tiles.filter(({ key }) => before.get(key) !== after.get(key));
  expect(left.length).toBeLessThan(columns * starts.length);
  expect([...after.keys()]).toEqual(tiles.map(({ key }) => key));
});

test('a group that nothing has changed is still the same', () => {
  const groups = new RowGroups();
  const before = groups.divideIntoStableGroups(all);
  const after = groups.divideIntoStableGroups([...all.slice(0, 40), ...added, ...all.slice(41)]);
  expect(after.filter((group) => before.includes(group)).map(({ id }) => id)).toEqual([0, 2, 3]);
});
