import type { ReactElement } from 'react';

/** Neighbouring rows of a long list that are drawn together. */
export interface RowGroup {
  readonly id: number;
  readonly rows: readonly ReactElement[];
}

/** The number of lines in a new group. A group can grow to twice this size when rows are inserted into it. */
const linesPerGroup = 32;

/**
 * Divides the rows of a long list into groups, again after each change of the list. A row stays in its group when others
 * are added or removed. In another group, React would create its component anew, and the shopper would lose what was
 * typed into it.
 */
export class RowGroups {
  private latest: readonly RowGroup[] = [];
  private createdCount = 0;

  /**
   * Returns the groups. A group is the same object until one of its rows changes, so that React can skip it. `columns` is
   * the number of items in each line of a grid. Each group then consists of whole lines.
   */
  groupRowsAsBefore(rows: readonly ReactElement[], columns = 1): readonly RowGroup[] {
    const newGroupSize = linesPerGroup * columns;
    const previousIds = findPreviousOrNeighbourGroupIds(this.latest, rows, 2 * newGroupSize);
    const rowsById = new Map<number, ReactElement[]>();
    let id: number | undefined;
    for (let lineStart = 0; lineStart < rows.length; lineStart += columns) {
      id = chooseGroupId(previousIds[lineStart], id, rowsById, newGroupSize) ?? this.createdCount++;
      const group = rowsById.get(id) ?? [];
      group.push(...rows.slice(lineStart, lineStart + columns));
      rowsById.set(id, group);
    }
    this.latest = reuseUnchangedGroups(this.latest, rowsById);
    return this.latest;
  }
}

/** Returns the previous group of each row. A new row gets the group of the row after it, unless that group is full. */
function findPreviousOrNeighbourGroupIds(
  previousGroups: readonly RowGroup[],
  rows: readonly ReactElement[],
  maxSize: number,
): readonly (number | undefined)[] {
  const groupIdByKey = new Map(previousGroups.flatMap(({ id, rows }) => rows.map(({ key }) => [key, id] as const)));
  const sizes = new Map(previousGroups.map(({ id, rows }) => [id, rows.length]));
  const groupIds = rows.map(({ key }) => groupIdByKey.get(key));
  // From the last row to the first, so that several new rows before an old one all get its group.
  for (let index = rows.length - 2; index >= 0; index--) {
    const nextId = groupIds[index + 1];
    if (groupIds[index] !== undefined || nextId === undefined) continue;
    const size = sizes.get(nextId) ?? maxSize;
    if (size >= maxSize) continue;
    groupIds[index] = nextId;
    sizes.set(nextId, size + 1);
  }
  return groupIds;
}

/**
 * Chooses the group for a line of rows: its previous group, or else the group of the line above it. Returns undefined if
 * the line begins a new group.
 */
function chooseGroupId(
  previousId: number | undefined,
  idAbove: number | undefined,
  rowsById: ReadonlyMap<number, readonly ReactElement[]>,
  newGroupSize: number,
): number | undefined {
  // A group consists of neighbouring lines, so it can't continue after lines of another group.
  const canBeginPreviousGroup = previousId !== undefined && !rowsById.has(previousId);
  if (canBeginPreviousGroup) return previousId;
  if (idAbove === undefined) return undefined;
  const sizeAbove = rowsById.get(idAbove)?.length ?? 0;
  // Only lines that were in the group already may fill it beyond the size of a new group.
  const maxSize = previousId === idAbove ? 2 * newGroupSize : newGroupSize;
  return sizeAbove < maxSize ? idAbove : undefined;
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
