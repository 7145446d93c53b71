/*
 * Builds sample check box nodes and groups them under titles that say what each one demonstrates.
 * An entry is either a single node or a list of nodes.
 */
import { type Examples, node, postAction } from '../../../../sample-backend/nodes';

export const about = 'A check box with a label.';

/**
 * The button "Order" stands next to the form and isn't one of its children. The box with
 * `tristate` starts with the value true, not in its third state. The older document has its words
 * in a nested `label` node, where the other boxes use `text`.
 */
export const examples: Examples = {
  'Checked and unchecked': [
    node('checkbox', { text: 'Ring the bell', formId: 'bell', initialValue: true }, 'bell'),
    node('checkbox', { text: 'Leave it at the door', formId: 'door' }, 'door'),
  ],
  'A required check box in a form': [
    node('form', {
      children: [
        node('checkbox', { text: 'I am over 18 years old', formId: 'age', requireText: 'We have to ask' }, 'age'),
      ],
    }),
    node('button', { text: 'Order', onTap: postAction('/order') }),
  ],
  'With a third state, for a box that represents several others': node(
    'checkbox',
    { text: 'All drinks', formId: 'all', tristate: true, initialValue: true },
    'all',
  ),
  Disabled: [
    node('checkbox', { text: 'Deliver on Sunday', enabled: false }, 'sunday'),
    node('checkbox', { text: 'Take the empty bottles back', enabled: false, initialValue: true }, 'empties'),
  ],
  'A long label on two lines': node(
    'checkbox',
    {
      text: 'If something is sold out, bring me what comes closest to it, at the same price or below',
      maxLines: 2,
    },
    'replacement',
  ),
  'An older document': node('checkbox', {
    formId: 'news',
    label: { type: 'text', parameters: { text: 'Tell me about offers' } },
  }),
};
