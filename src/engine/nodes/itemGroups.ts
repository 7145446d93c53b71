import type { ReactElement } from 'react';

/** Neighbouring items of a long list that are drawn together. */
export interface ItemGroup {
  readonly id: number;
  readonly items: readonly ReactElement[];
}

/** The number of rows in a new group. A row has one item or, in a grid, one item for each column. */
const newGroupRows = 32;
/** When rows are inserted into a group, it may grow to this size before its last rows have to move to another group. */
const maxGroupRows = 2 * newGroupRows;

/**
 * Divides the items of a long list into groups, and updates the groups whenever the list changes. An item stays in its
 * group when others are added or removed. If it moved to another group, React would create its component anew, and the
 * shopper would lose the text typed into it.
 */
export class ItemGroups {
  private groups: readonly ItemGroup[] = [];
  private createdCount = 0;

  /**
   * Updates the groups for a new version of the list, and returns them. Each row continues its previous group, or else
   * joins the group above if there is room, or else begins a new group. A group is the same object until one of its
   * items changes, so that React can skip it. In a grid with several `columns`, a group consists of whole rows.
   */
  groupItemsAndKeepPreviousGroups(items: readonly ReactElement[], columns = 1): readonly ItemGroup[] {
    const previousIds = findPreviousGroupIds(this.groups, items, maxGroupRows * columns);
    const continuedIds = new Set<number>();
    const groups: { readonly id: number; readonly items: ReactElement[] }[] = [];
    for (let start = 0; start < items.length; start += columns) {
      const row = items.slice(start, start + columns);
      const previousId = previousIds[start];
      const groupAbove = groups.at(-1);
      if (previousId !== undefined && !continuedIds.has(previousId)) {
        continuedIds.add(previousId);
        groups.push({ id: previousId, items: row });
      } else if (groupAbove && hasRoomForRow(groupAbove, previousId, columns)) {
        // If sorting has separated the rows of a group, the first of these rows keeps the group. Each of the other rows
        // joins the group of the row above it.
        groupAbove.items.push(...row);
      } else {
        groups.push({ id: this.createdCount++, items: row });
      }
    }
    this.groups = reuseUnchangedGroups(this.groups, groups);
    return this.groups;
  }
}

/**
 * Whether another row can join a group. `previousId` is the group that the row was in before. A row may stay in its
 * group even if the group has grown, because in another group, the row would lose the text typed into it.
 */
function hasRoomForRow({ id, items }: ItemGroup, previousId: number | undefined, columns: number): boolean {
  const maxRows = previousId === id ? maxGroupRows : newGroupRows;
  return items.length < maxRows * columns;
}

/**
 * Returns the id of each item's previous group. New items get the group of the item after them, unless that group is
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
  // The loop goes from the last item to the first, so that several new items before an old one all get the old item's
  // group.
  for (let index = items.length - 2; index >= 0; index--) {
    const nextId = ids[index + 1];
    if (ids[index] !== undefined || nextId === undefined) continue;
    const size = sizes.get(nextId) ?? 0;
    if (size >= maxSize) continue;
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
