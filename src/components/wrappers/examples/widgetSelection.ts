/*
 * A sample with neighbouring parts to select from, laid out in a wrap with gaps of 8.
 */
import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about =
  'A part of the page that shoppers select with a tap. Only one such part can be selected at a time; a second tap deselects it.';

/**
 * Each part has a `widgetKey` of its own, which tells it apart from its neighbours. Tapping
 * "Morning" and then "Noon" leaves only "Noon" selected; tapping "Noon" again leaves nothing
 * selected. The same word is also passed as the last argument of `node`, separately from the
 * property.
 */
export const examples: Examples = {
  'Three parts': node(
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
