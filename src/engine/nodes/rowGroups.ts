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

  /** In a grid, `columns` rows stand side by side on a line, and each group consists of whole lines. */
  divideIntoStableGroups(rows: readonly ReactElement[], columns = 1): readonly RowGroup[] {
    const groupSize = linesPerGroup * columns;
    const groupIdByKey = new Map(this.groups.flatMap(({ id, rows }) => rows.map(({ key }) => [key, id] as const)));
    const groupIds = rows.map(({ key }) => groupIdByKey.get(key));
    const sizes = new Map(this.groups.map(({ id, rows }) => [id, rows.length]));
    // A new row joins the group of the row after it, unless that group is full and another row would have to leave it.
    for (let index = rows.length - 2; index >= 0; index--) {
      const home = groupIds[index + 1];
      const size = sizes.get(home ?? -1) ?? 2 * groupSize;
      if (home === undefined || groupIds[index] !== undefined || size >= 2 * groupSize) continue;
      groupIds[index] = home;
      sizes.set(home, size + 1);
    }
    const groups = new Map<number, ReactElement[]>();
    let id = -1;
    rows.forEach((row, index) => {
      const home = groupIds[index];
      const isFull = (groups.get(id)?.length ?? groupSize) >= (home === id ? 2 * groupSize : groupSize);
      if (index % columns === 0) {
        if (home !== undefined && !groups.has(home)) id = home;
        else if (isFull) id = this.createdCount++;
      }
      const group = groups.get(id);
      if (group) group.push(row);
      else groups.set(id, [row]);
    });
    const before = new Map(this.groups.map((group) => [group.id, group]));
    this.groups = [...groups].map(([id, rows]) => {
      const same = before.get(id);
      return same && areSameRows(same.rows, rows) ? same : { id, rows };
    });
    return this.groups;
  }
}

function areSameRows(rows: readonly ReactElement[], others: readonly ReactElement[]): boolean {
  return rows.length === others.length && rows.every((row, index) => row === others[index]);
}
