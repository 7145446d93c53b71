import type { ReactElement } from 'react';

/** Neighbouring rows of a long list that are drawn together. */
export interface RowGroup {
  readonly id: number;
  readonly rows: readonly ReactElement[];
}

/** The number of lines in a new group. A group can grow to twice this size when rows are inserted into it. */
const linesPerGroup = 32;

/**
 * Divides a list of rows into groups. A row stays in its group when other rows are added or removed. A group is the
 * same object until one of its rows changes, so that React can skip it.
 */
export class RowGroups {
  private groups: readonly RowGroup[] = [];
  private createdCount = 0;

  /** `columns` is the number of items in each line of a grid. Each group then consists of whole lines. */
  divideIntoStableGroups(rows: readonly ReactElement[], columns = 1): readonly RowGroup[] {
    const newGroupSize = linesPerGroup * columns;
    const maxGroupSize = 2 * newGroupSize;
    const preferredIds = this.findPreviousOrNeighbourGroupIds(rows, maxGroupSize);
    const rowsById = new Map<number, ReactElement[]>();
    let id = -1;
    for (const [index, row] of rows.entries()) {
      const isLineStart = index % columns === 0;
      if (isLineStart) id = this.chooseGroupId(id, preferredIds[index], rowsById, newGroupSize);
      const group = rowsById.get(id);
      if (group) group.push(row);
      else rowsById.set(id, [row]);
    }
    this.groups = this.buildGroupsReusingUnchanged(rowsById);
    return this.groups;
  }

  /**
   * Returns the previous group of each row. A new row gets the group of the row after it, unless that group is full.
   */
  private findPreviousOrNeighbourGroupIds(
    rows: readonly ReactElement[],
    maxSize: number,
  ): readonly (number | undefined)[] {
    const groupIdByKey = new Map(this.groups.flatMap(({ id, rows }) => rows.map(({ key }) => [key, id] as const)));
    const sizes = new Map(this.groups.map(({ id, rows }) => [id, rows.length]));
    const groupIds = rows.map(({ key }) => groupIdByKey.get(key));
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
   * Chooses the group for the next line: its preferred group, the current one, or a new one if the current one is full.
   */
  private chooseGroupId(
    currentId: number,
    preferredId: number | undefined,
    rowsById: ReadonlyMap<number, readonly ReactElement[]>,
    newGroupSize: number,
  ): number {
    if (preferredId !== undefined && !rowsById.has(preferredId)) return preferredId;
    const maxSize = preferredId === currentId ? 2 * newGroupSize : newGroupSize;
    const currentSize = rowsById.get(currentId)?.length;
    const hasRoom = currentSize !== undefined && currentSize < maxSize;
    return hasRoom ? currentId : this.createdCount++;
  }

  private buildGroupsReusingUnchanged(rowsById: ReadonlyMap<number, readonly ReactElement[]>): readonly RowGroup[] {
    const previousGroups = new Map(this.groups.map((group) => [group.id, group]));
    return [...rowsById].map(([id, rows]) => {
      const previous = previousGroups.get(id);
      return previous && areSameRows(previous.rows, rows) ? previous : { id, rows };
    });
  }
}

function areSameRows(rows: readonly ReactElement[], others: readonly ReactElement[]): boolean {
  return rows.length === others.length && rows.every((row, index) => row === others[index]);
}
