import type { ReactElement } from 'react';

/** Neighbouring rows of a long list that are drawn together. */
export interface RowGroup {
  readonly id: number;
  readonly rows: readonly ReactElement[];
}

/** The number of lines in a new group. In a list without columns, each row is a line. */
const newGroupLines = 32;
/** When rows are inserted into a group, it may grow to this size before its last rows have to move to another group. */
const maxGroupLines = 2 * newGroupLines;

/**
 * Divides the rows of a long list into groups, and updates the groups whenever the list changes. A row stays in its
 * group when others are added or removed. If it moved to another group, React would create its component anew, and the
 * shopper would lose the text typed into it.
 */
export class RowGroups {
  private latest: readonly RowGroup[] = [];
  private createdCount = 0;

  /**
   * Returns the groups. A group is the same object until one of its rows changes, so that React can skip it. `columns`
   * is the number of items in each line of a grid. Each group then consists of whole lines.
   *
   * The lines are assigned one after the other. A line that was in a group before continues that group. A new line
   * joins the group of its neighbour, or begins a new group if that group is full.
   */
  groupRowsAsBefore(rows: readonly ReactElement[], columns = 1): readonly RowGroup[] {
    const previousIds = findPreviousOrNextIds(this.latest, rows, maxGroupLines * columns);
    const groups = new Map<number, readonly ReactElement[]>();
    /** The group of the line before. */
    let group: { readonly id: number; readonly rows: ReactElement[] } | undefined;
    for (let start = 0; start < rows.length; start += columns) {
      const previousId = previousIds[start];
      // The first line of a previous group begins this group again, and the lines after it join it. If the list was
      // sorted anew, the lines of a previous group may be scattered. But a group must consist of neighbouring lines, so
      // its other lines join the group of the line before them.
      const isFirstLineOfPreviousGroup = previousId !== undefined && !groups.has(previousId);
      if (isFirstLineOfPreviousGroup) group = { id: previousId, rows: [] };
      else if (!group || isFull(group, previousId, columns)) group = { id: this.createdCount++, rows: [] };
      group.rows.push(...rows.slice(start, start + columns));
      groups.set(group.id, group.rows);
    }
    this.latest = reuseUnchangedGroups(this.latest, groups);
    return this.latest;
  }
}

/**
 * Whether a group has no room for another line. `previousId` is the line's previous group: if it is this one, the line
 * stays even if the group has grown, because moving it would cost the shopper the text typed into it.
 */
function isFull({ id, rows }: RowGroup, previousId: number | undefined, columns: number): boolean {
  const maxLines = previousId === id ? maxGroupLines : newGroupLines;
  return rows.length >= maxLines * columns;
}

/**
 * Returns the id of each row's previous group. New rows get the group of the row after them, unless that group is full.
 */
function findPreviousOrNextIds(
  previousGroups: readonly RowGroup[],
  rows: readonly ReactElement[],
  maxSize: number,
): readonly (number | undefined)[] {
  const idByKey = new Map(previousGroups.flatMap(({ id, rows }) => rows.map(({ key }) => [key, id] as const)));
  const sizes = new Map(previousGroups.map(({ id, rows }) => [id, rows.length]));
  const ids = rows.map(({ key }) => idByKey.get(key));
  // From the last row to the first, so that several new rows before an old one all get its group.
  for (let index = rows.length - 2; index >= 0; index--) {
    const nextId = ids[index + 1];
    if (ids[index] !== undefined || nextId === undefined) continue;
    const size = sizes.get(nextId) ?? 0;
    if (size >= maxSize) continue;
    ids[index] = nextId;
    sizes.set(nextId, size + 1);
  }
  return ids;
}

/** Creates the groups. A group whose rows haven't changed stays the same object. */
function reuseUnchangedGroups(
  previousGroups: readonly RowGroup[],
  rowsById: ReadonlyMap<number, readonly ReactElement[]>,
): readonly RowGroup[] {
  const previousById = new Map(previousGroups.map((group) => [group.id, group]));
  return [...rowsById].map(([id, rows]) => {
    const previous = previousById.get(id);
    return previous && areSameRows(previous.rows, rows) ? previous : { id, rows };
  });
}

function areSameRows(rows: readonly ReactElement[], others: readonly ReactElement[]): boolean {
  return rows.length === others.length && rows.every((row, index) => row === others[index]);
}
