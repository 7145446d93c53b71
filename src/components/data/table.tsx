import { startTransition, use, useEffect, useMemo, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { toTextScaledLength } from '../../design/fontScale';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, NodeDefinition, nodes } from '../../engine/nodes/node';
import type { NodeScope } from '../../engine/nodes/nodeScope';
import { useStableNodeKeys } from '../../engine/nodes/stableNodeKeys';
import { expandTemplate } from '../../engine/nodes/templates';
import { nodesPerScreen, ScreensAhead } from '../../engine/nodes/useIncrementalList';
import { useStatesOfUndrawnNodes } from '../../engine/nodes/useStatesOfUndrawnNodes';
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
   * The widths of columns, by their number, counted from 0: {"0": "FixedColumn:120"} is 120 pixels wide,
   * "FractionColumn:0.5" half the width of the table, and "IntrinsicColumn" as wide as the content. Other columns share
   * the rest.
   */
  columnWidths: mapOf(text)(),
  /** The name of the table for screen readers. */
  semanticLabel: bound.text(),
});

/** Rows of cells in columns of one width each. Where they need more room than there is, they scroll sideways. */
export const table = component(TableDefinition, ({ children, columnWidths, semanticLabel }, self) => {
  const scope = useNodeScope();
  const rows = useMemo(() => children.map((row, at) => ({ at, cells: expandCells(row, scope) })), [children, scope]);
  const names = useStableNodeKeys(useMemo(() => children.map(rowToNode), [children]));
  const drawn = useRowsAddedWhenIdle(rows);
  const lengths = rows.map(({ cells }) => cells.length);
  const count = Math.max(0, ...lengths);
  const tracks = Array.from({ length: count }, (_, column) => toGridTrack(columnWidths?.[column]));
  const unread = tracks.indexOf(undefined);
  const isUneven = lengths.some((length) => length !== count);
  const uneven = isUneven
    ? `The rows have ${Math.min(...lengths)} to ${count} cells. Give all rows the same number.`
    : undefined;
  useReportDocumentError(self, unread < 0 ? uneven : `The width of column ${unread} is invalid.`);
  const columns = cssClass({ gridTemplateColumns: tracks.map((track) => track ?? equalShare).join(' ') });
  return (
    <div {...self.root} className={`${layout.wide} ${css.scroller}`}>
      <table
        {...dataTableRole}
        aria-label={semanticLabel}
        className={`${css.table} ${columns}`}
        data-testid={self.partName('table')}
      >
        <tbody>
          {drawn.map(({ at, cells }) => (
            <tr key={names[at]}>
              {cells.map(({ column, node }) =>
                node.type === 'tableHeader' ? (
                  <th key={column} scope={at === 0 ? 'col' : 'row'}>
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

/** What is in a row tells it from the others. */
function rowToNode(cells: readonly NodeDefinition[]): NodeDefinition {
  return { ...NodeDefinition.defaults, parameters: { cells } };
}

interface Row {
  readonly at: number;
  readonly cells: readonly { readonly column: number; readonly node: NodeDefinition }[];
}

/** So many rows are drawn at a time: taps in between are answered. */
const rowsPerStep = 200;

/** The rows of a long table come by and by. All do, wherever the shopper is: each has its part in how wide the columns are. */
function useRowsAddedWhenIdle(rows: readonly Row[]): readonly Row[] {
  const isWhole = use(ScreensAhead) === Number.POSITIVE_INFINITY;
  const [grown, setGrown] = useState(nodesPerScreen);
  const count = isWhole ? rows.length : Math.min(grown, rows.length);
  useEffect(() => {
    if (count === rows.length) return;
    const next = requestIdleCallback(() => startTransition(() => setGrown(count + rowsPerStep)));
    return () => cancelIdleCallback(next);
  }, [count, rows.length]);
  useStatesOfUndrawnNodes(
    useMemo(() => rows.slice(count).flatMap(({ cells }) => cells.map(({ node }) => node)), [rows, count]),
  );
  return rows.slice(0, count);
}

/** A template may stand for several cells. */
function expandCells(row: readonly NodeDefinition[], { templates, components }: NodeScope) {
  return row
    .flatMap((cell) => (cell.template ? nodes.read(expandTemplate(templates, cell)) : cell))
    .map((cell, column) => ({ column, node: unwrapOlderCell(cell, components) }));
}

/** A table without a head is a means of layout to browsers, unless it says what it is. */
const dataTableRole = { role: 'table' };

const equalShare = '1fr';

/** The width of a column in the words of a grid, with room for larger letters; none when it lacks its number. */
function toGridTrack(width = ''): string | undefined {
  const [kind, amount = ''] = width.split(':');
  if (kind === 'IntrinsicColumn') return 'max-content';
  if (kind !== 'FixedColumn' && kind !== 'FractionColumn') return equalShare;
  const number = Number.parseFloat(amount);
  if (!(number >= 0 && number < Number.POSITIVE_INFINITY)) return undefined;
  return kind === 'FixedColumn' ? toTextScaledLength(number) : `${100 * number}%`;
}
