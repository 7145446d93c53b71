import { type Examples, node, text } from '../../../../sample-backend/nodes';

const option = (words: string, more: object = {}) =>
  node('optionSelect', { child: text(words), value: words, formId: 'slot', shrinkWrap: false, ...more }, words);

export const about = 'Several frames, of which one can be chosen, or some.';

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
  'Some of three': node(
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
  'What was wrong': node(
    'optionSelectGroup',
    {
      semanticLabel: 'What was wrong?',
      kind: 'negative',
      children: [option('Too late'), option('Something is missing'), option('Something is broken')],
    },
    'fault',
  ),
};
