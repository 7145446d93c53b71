import { column, type Examples, node, note, text } from '../../../../sample-backend/nodes';

const option = (words: string, more: object = {}) =>
  node('optionSelect', { child: text(words), value: words, formId: 'option', shrinkWrap: false, ...more }, words);

export const about = 'A frame around anything, which is chosen with a tap.';

export const examples: Examples = {
  'By itself, on and off': option('Gift wrap', { variant: 'multiple' }),
  'Chosen already': option('Express', { selectedValue: 'Express' }),
  'More than a word': node(
    'optionSelect',
    { variant: 'multiple', shrinkWrap: false, child: column([text('Cool box'), note('Stays below 5° for six hours')]) },
    'cool_box',
  ),
  'A good and a bad sign': [
    option('Complete', { variant: 'multiple', kind: 'positive', value: true }),
    option('Damaged', { variant: 'multiple', kind: 'negative', value: true }),
  ],
  'Corners and shadow': [
    option('Small', { variant: 'multiple', corner: 'small' }),
    option('Large', { variant: 'multiple', corner: 'large', elevation: true }),
  ],
  'Out of use': option('On Sunday', { enabled: false }),
};
