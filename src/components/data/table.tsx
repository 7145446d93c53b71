import { useMemo } from 'react';
import { letterSize } from '../../design/letterSize';
import { look } from '../../design/look';
import { component, useNodeScope } from '../../engine/nodes/component';
import { asText, bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, type NodeDefinition, nodes } from '../../engine/nodes/node';
import type { NodeScope } from '../../engine/nodes/scope';
import { expandTemplate } from '../../engine/nodes/templates';
import { listOf, mapOf, required } from '../../records/kinds';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { useMistake } from '../useMistake';
import css from './table.module.css';
import { shownCell } from './tableCells';

const TableDefinition = record('TableDefinition', {
  ...header,
  children: required(listOf(nodes)()),
  /** By the number of the column: "FixedColumn:120", "FractionColumn:0.5" or "IntrinsicColumn". */
  columnWidths: mapOf(asText)(),
  semanticLabel: bound.text(),
});

/** Rows of cells in columns of one width each. Where they need more room than there is, they scroll sideways. */
export const table = component(TableDefinition, ({ children, columnWidths, semanticLabel }, self) => {
  const scope = useNodeScope();
  const rows = useMemo(() => children.map((row, at) => ({ at, cells: cellsOf(row, scope) })), [children, scope]);
  const lengths = rows.map(({ cells }) => cells.length);
  const count = Math.max(0, ...lengths);
  const tracks = Array.from({ length: count }, (_, column) => trackOf(columnWidths?.[column]));
  const unread = tracks.indexOf(undefined);
  const isUneven = lengths.some((length) => length !== count);
  const uneven = isUneven ? `The rows have ${Math.min(...lengths)} to ${count} cells.` : undefined;
  useMistake('table', self, unread < 0 ? uneven : `The width of the column ${unread} can't be read.`);
  const columns = look({ gridTemplateColumns: tracks.map((track) => track ?? share).join(' ') });
  return (
    <div {...self.root} className={`${layout.wide} ${css.scroller}`}>
      <table
        {...ofData}
        aria-label={semanticLabel}
        className={`${css.table} ${columns}`}
        data-testid={self.part('table')}
      >
        <tbody>
          {rows.map(({ at, cells }) => (
            <tr key={at}>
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

/** A template may stand for several cells. */
function cellsOf(row: readonly NodeDefinition[], { templates, components }: NodeScope) {
  return row
    .flatMap((cell) => (cell.template ? nodes.read(expandTemplate(templates, cell)) : cell))
    .map((cell, column) => ({ column, node: shownCell(cell, components) }));
}

/** A table without a head is a means of layout to browsers, unless it says what it is. */
const ofData = { role: 'table' };

const share = '1fr';

/** The width of a column in the words of a grid, with room for larger letters; none when it lacks its number. */
function trackOf(width = ''): string | undefined {
  const [kind, amount = ''] = width.split(':');
  if (kind === 'IntrinsicColumn') return 'max-content';
  if (kind !== 'FixedColumn' && kind !== 'FractionColumn') return share;
  const number = Number.parseFloat(amount);
  if (!(number >= 0 && number < Number.POSITIVE_INFINITY)) return undefined;
  return kind === 'FixedColumn' ? letterSize(number) : `${100 * number}%`;
}
