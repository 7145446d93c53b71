/*
 * Builds sample documents for "expansionTile", from a bare title to a tile with all its slots
 * filled and one that starts open. They all unfold the same `rows`, so the examples differ only in
 * the tile itself.
 */
import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

export const about = 'A row that shows more nodes below it after a tap.';

const rows = [text('2 bottles of sparkling water'), text('6 cans of lager'), text('Salted crisps')];

/**
 * The last example replaces the default alignment "center" in both directions, with "centerLeft"
 * and "start". Its colours and padding are token names, as the definition requires.
 */
export const examples: Examples = {
  'Only a title': node('expansionTile', { title: text('What is in the box'), children: rows }, 'plain'),
  'With all parts': node(
    'expansionTile',
    {
      leading: node('icon', { iconName: 'shopping_cart' }),
      title: text('Order 4711', { fontWeight: 'qx-font-weight-semibold' }),
      subtitle: note('Delivered yesterday'),
      trailing: note('€14.20'),
      children: rows,
    },
    'order',
  ),
  'Open at first, with custom colours and alignment': node(
    'expansionTile',
    {
      title: text('Today'),
      initiallyExpanded: true,
      maintainState: true,
      expandedAlignment: 'centerLeft',
      expandedCrossAxisAlignment: 'start',
      childrenPadding: 'qx-space-4',
      backgroundColor: 'qx-color-semantic-info-background',
      iconColor: 'qx-color-semantic-info-text',
      children: rows,
    },
    'today',
  ),
};
