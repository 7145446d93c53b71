import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'One of several parts of a page of which the shopper selects at most one.';

export const examples: Examples = {
  'One of three, or none': node(
    'wrap',
    {
      spacing: 8,
      runSpacing: 8,
      children: [
        node(
          'widgetSelection',
          {
            widgetKey: 'morning',
            child: node('container', { color: 'qx-color-neutral-20', padding: '16,8,16,8', child: text('Morning') }),
          },
          'morning',
        ),
        node(
          'widgetSelection',
          {
            widgetKey: 'noon',
            child: node('container', { color: 'qx-color-neutral-20', padding: '16,8,16,8', child: text('Noon') }),
          },
          'noon',
        ),
        node(
          'widgetSelection',
          {
            widgetKey: 'evening',
            child: node('container', { color: 'qx-color-neutral-20', padding: '16,8,16,8', child: text('Evening') }),
          },
          'evening',
        ),
      ],
    },
    'slots',
  ),
};
