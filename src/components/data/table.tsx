import { startTransition, use, useEffect, useMemo, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { toTextScaledLength } from '../../design/fontScale';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, NodeDefinition, nodes } from '../../engine/nodes/node';
import type { NodeScope } from '../../engine/nodes/nodeScope';
import { useStableNodeKeys } from '../../engine/nodes/stableNodeKeys';
import { fillTemplateOrThrow } from '../../engine/nodes/templates';
import { nodesPerScreen, ScreensAhead } from '../../engine/nodes/useDrawnCount';
import { useOnDemandStatesForUndrawnNodes } from '../../engine/nodes/useStatesOfUndrawnNodes';
import { listOf, mapOf, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { useReportDocumentError } from '../useReportDocumentError';
import css from './table.module.css';
import { unwrapOlderCell } from './unwrapOlderCell';

const TableDefinition = record('TableDefinition', {
  ...header,
  /** The rows, from top to bottom. Each row is an array of cells. */
  children: required(listOf(nodes)()),
  /**
   * The column widths, by the number of the column (counted from 0), such as {"0": "FixedColumn:120"}.
   * "FixedColumn:120" is 120 pixels wide, "FractionColumn:0.5" is half as wide as the table, and "IntrinsicColumn" is
   * as wide as its content. Columns without an entry share the remaining width.
   */
  columnWidths: mapOf(text)(),
  /** The name of the table for screen readers. */
  semanticLabel: bound.text(),
});

/** A table. If it is wider than the page, it scrolls sideways. */
export const table = component(TableDefinition, ({ children, columnWidths, semanticLabel }, self) => {
  const scope = useNodeScope();
  const rows = useMemo(
    () => children.map((row, rowIndex) => ({ rowIndex, cells: readCells(row, scope) })),
    [children, scope],
  );
  const rowKeys = useStableNodeKeys(useMemo(() => children.map(rowToNode), [children]));
  const drawnCount = useDrawnRowCount(rows.length);
  const undrawnNodes = useMemo(
    () => rows.slice(drawnCount).flatMap(({ cells }) => cells.map(({ node }) => node)),
    [rows, drawnCount],
  );
  // Actions can change the state of cells that haven't been drawn yet, so the states of these cells must already exist.
  useOnDemandStatesForUndrawnNodes(undrawnNodes);
  const cellCounts = rows.map(({ cells }) => cells.length);
  const columnCount = Math.max(0, ...cellCounts);
  const columnTracks = Array.from({ length: columnCount }, (_, column) => toGridTrack(columnWidths?.[column]));
  const invalidColumn = columnTracks.indexOf(undefined);
  useReportDocumentError(
    self,
    invalidColumn < 0 ? describeUnevenRows(cellCounts) : `The width of column ${invalidColumn} is invalid.`,
  );
  const columnsClass = cssClass({ gridTemplateColumns: columnTracks.map((track) => track ?? equalShare).join(' ') });
  return (
    <div {...self.root} className={`${layout.wide} ${css.scroller}`}>
      <table
        {...dataTableRole}
        aria-label={semanticLabel}
        className={`${css.table} ${columnsClass}`}
        data-testid={self.partName('table')}
      >
        <tbody>
          {rows.slice(0, drawnCount).map(({ rowIndex, cells }) => (
            <tr key={rowKeys[rowIndex]}>
              {cells.map(({ column, node }) =>
                node.type === 'tableHeader' ? (
                  <th key={column} scope={rowIndex === 0 ? 'col' : 'row'}>
                    <NodeView node={node} />
                  </th>
                ) : (
                  <td key={column}>
                    <NodeView node={node} />
                  </td>
                ),
              )}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
});

function describeUnevenRows(cellCounts: readonly number[]): string | undefined {
  const [min, max] = [Math.min(...cellCounts), Math.max(...cellCounts)];
  if (min >= max) return undefined;
  return `The rows have ${min} to ${max} cells. Give all rows the same number.`;
}

/** Wraps the cells of a row in a node, because `useStableNodeKeys` compares nodes to recognize rows after a change. */
function rowToNode(cells: readonly NodeDefinition[]): NodeDefinition {
  return { ...NodeDefinition.defaults, parameters: { cells } };
}

/** How many rows are added at a time. Between two steps, the browser can react to taps. */
const rowsPerStep = 200;

/**
 * Returns how many rows of a long table to draw: first a screenful, and more whenever the browser is idle. Rows far
 * below the screen are drawn, too, because each row can change the width of the columns.
 */
function useDrawnRowCount(rowCount: number): number {
  // A form needs all its fields at once, and a page that opens scrolled down needs its full height.
  const mustDrawAll = use(ScreensAhead) === Number.POSITIVE_INFINITY;
  const [maxCount, setMaxCount] = useState(nodesPerScreen);
  const count = mustDrawAll ? rowCount : Math.min(maxCount, rowCount);
  useEffect(() => {
    if (count === rowCount) return;
    const request = requestIdleCallback(() => startTransition(() => setMaxCount(count + rowsPerStep)));
    return () => cancelIdleCallback(request);
  }, [count, rowCount]);
  return count;
}

/**
 * Returns the cells of a row with their column numbers. A template is replaced by its content, which can be several
 * cells.
 */
function readCells(row: readonly NodeDefinition[], { templates, components }: NodeScope) {
  return row
    .flatMap((cell) => (cell.template ? nodes.read(fillTemplateOrThrow(templates, cell)) : cell))
    .map((cell, column) => ({ column, node: unwrapOlderCell(cell, components) }));
}

/**
 * Without this role, browsers treat a table without header cells as a layout table, and hide its structure from screen
 * readers.
 */
const dataTableRole = { role: 'table' };

const equalShare = '1fr';

/**
 * Returns the width of a column such as "FixedColumn:120" as a value for the CSS property "grid-template-columns".
 * Returns undefined if the number is missing or invalid.
 */
function toGridTrack(width = ''): string | undefined {
  const [kind, amount = ''] = width.split(':');
  if (kind === 'IntrinsicColumn') return 'max-content';
  if (kind !== 'FixedColumn' && kind !== 'FractionColumn') return equalShare;
  const number = Number.parseFloat(amount);
  if (!Number.isFinite(number) || number < 0) return undefined;
  return kind === 'FixedColumn' ? toTextScaledLength(number) : `${100 * number}%`;
}
