/*
 * Builds sample groups whose children are option boxes; the group holds the shared settings, such
 * as `variant`, `kind` and `selectedValue`.
 */
import { type Examples, node, text } from '../../../../sample-backend/nodes';

/**
 * Options share the `formId` 'slot' unless `more` replaces it.
 */
const option = (words: string, more: object = {}) =>
  node('optionSelect', { child: text(words), value: words, formId: 'slot', shrinkWrap: false, ...more }, words);

export const about = 'A group of boxes of which shoppers can select one or several.';

/**
 * With one choice, the group names the selected option by its value: 'Noon' matches the second
 * child. With several choices, each option has its own `formId` and a boolean `value` instead, so
 * that Ice can be on while Lemon and Straws are off.
 */
export const examples: Examples = {
  'One of three': node(
    'optionSelectGroup',
    {
      semanticLabel: 'Delivery time',
      selectedValue: 'Noon',
      children: [option('Morning'), option('Noon'), option('Evening', { enabled: false })],
    },
    'slot',
  ),
  'Several of three': node(
    'optionSelectGroup',
    {
      semanticLabel: 'Extras',
      variant: 'multiple',
      children: [
        option('Ice', { formId: 'ice', value: true }),
        option('Lemon', { formId: 'lemon', value: false }),
        option('Straws', { formId: 'straws', value: false }),
      ],
    },
    'extras',
  ),
  'The kind "negative"': node(
    'optionSelectGroup',
    {
      semanticLabel: 'What was wrong?',
      kind: 'negative',
      children: [option('Too late'), option('Something is missing'), option('Something is broken')],
    },
    'fault',
  ),
};
