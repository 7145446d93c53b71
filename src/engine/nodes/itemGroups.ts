import type { ReactElement } from 'react';

/** Neighbouring items of a long list that are drawn together. */
export interface ItemGroup {
  readonly id: number;
  readonly items: readonly ReactElement[];
}

interface GroupBeingFilled extends ItemGroup {
  readonly items: ReactElement[];
}

/** The number of rows in a new group. A row has one item or, in a grid, one item for each column. */
const newGroupRows = 32;
/** The maximum number of rows in a group. When more rows are inserted, the last rows move to another group. */
const maxGroupRows = 2 * newGroupRows;

/**
 * Divides the items of a long list into groups, and updates the groups whenever the list changes. An item stays in its
 * group when other items are added or removed. If an item moved to another group, React would remount its component,
 * and the text that the shopper has typed into the component would be lost.
 */
export class ItemGroups {
  private groups: readonly ItemGroup[] = [];
  private createdCount = 0;

  /**
   * Divides a new version of the list into groups. In a grid with several `columns`, a group consists of whole rows. If
   * the items of a group haven't changed, returns the same group object as before, so that React doesn't draw the group
   * again.
   */
  divideRowsIntoStableGroups(items: readonly ReactElement[], columns = 1): readonly ItemGroup[] {
    const previousIds = findPreviousGroupIds(this.groups, items, maxGroupRows * columns);
    const groups: GroupBeingFilled[] = [];
    for (let start = 0; start < items.length; start += columns) {
      const row = items.slice(start, start + columns);
      const id = this.chooseGroupOfNextRow(groups, previousIds[start], columns);
      const groupAbove = groups.at(-1);
      if (groupAbove?.id === id) groupAbove.items.push(...row);
      else groups.push({ id, items: row });
    }
    this.groups = reuseUnchangedGroups(this.groups, groups);
    return this.groups;
  }

  /**
   * Returns the id of the group for the row below `groups`: the id of the last group, or of a group to start.
   * `previousId` is the group that the row was in before.
   */
  private chooseGroupOfNextRow(groups: readonly ItemGroup[], previousId: number | undefined, columns: number): number {
    // The first row that comes from a previous group starts that group again.
    if (previousId !== undefined && !groups.findLast(({ id }) => id === previousId)) return previousId;
    // Each following row joins the group above it, if there is room. If the list has been sorted, this may be another
    // group than before.
    const groupAbove = groups.at(-1);
    if (groupAbove && hasRoomForRow(groupAbove, previousId, columns)) return groupAbove.id;
    return this.createdCount++;
  }
}

/**
 * Whether a row fits into a group. The group that the row was in before (`previousId`) may hold more rows than other
 * groups, so that the row rarely has to move: a row that moves loses the text that the shopper has typed into it.
 */
function hasRoomForRow({ id, items }: ItemGroup, previousId: number | undefined, columns: number): boolean {
  const maxRows = previousId === id ? maxGroupRows : newGroupRows;
  return items.length < maxRows * columns;
}

/**
 * Returns the id of each item's previous group. A new item gets the group of the item after it, unless this group is
 * full.
 */
function findPreviousGroupIds(
  previousGroups: readonly ItemGroup[],
  items: readonly ReactElement[],
  maxSize: number,
): readonly (number | undefined)[] {
  const idByKey = new Map(previousGroups.flatMap(({ id, items }) => items.map(({ key }) => [key, id] as const)));
  const sizes = new Map(previousGroups.map(({ id, items }) => [id, items.length]));
  const ids = items.map(({ key }) => idByKey.get(key));
  // Go through the items from last to first. So if there are several new items before an old item, all of them get the
  // group of the old item.
  for (let index = items.length - 2; index >= 0; index--) {
    const isNew = ids[index] === undefined;
    const nextId = ids[index + 1];
    if (!isNew || nextId === undefined) continue;
    const size = sizes.get(nextId) ?? 0;
    const isFull = size >= maxSize;
    if (isFull) continue;
    ids[index] = nextId;
    sizes.set(nextId, size + 1);
  }
  return ids;
}

/** Keeps the previous object of each group whose items haven't changed, so that React doesn't draw it again. */
function reuseUnchangedGroups(
  previousGroups: readonly ItemGroup[],
  groups: readonly ItemGroup[],
): readonly ItemGroup[] {
  const previousById = new Map(previousGroups.map((group) => [group.id, group]));
  return groups.map((group) => {
    const previous = previousById.get(group.id);
    return previous && areSameItems(previous.items, group.items) ? previous : group;
  });
}

function areSameItems(items: readonly ReactElement[], others: readonly ReactElement[]): boolean {
  return items.length === others.length && items.every((item, index) => item === others[index]);
}
