import { type Examples, node, open, text } from '../../../../sample-backend/nodes';

export const about = 'A column for the fields of a page.';

export const examples: Examples = {
  'A column of fields': node(
    'form',
    {
      crossAxisAlignment: 'stretch',
      children: [
        text('Where shall we deliver?'),
        node('button', { text: 'Save', onTap: open('/cart'), paddingTop: 'qx-space-4' }),
      ],
    },
    'address',
  ),
};
