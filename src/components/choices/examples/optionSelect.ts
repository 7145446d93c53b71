/*
 * Builds sample option boxes, most of them with a helper that fills in the common properties.
 */
import { column, type Examples, node, note, text } from '../../../../sample-backend/nodes';

/**
 * The words serve as the visible child, as the `value` and as the last argument. `more` comes
 * last, so `value: true` below replaces the words as the value.
 */
const option = (words: string, more: object = {}) =>
  node('optionSelect', { child: text(words), value: words, formId: 'option', shrinkWrap: false, ...more }, words);

export const about = 'A box that shoppers can select with a tap. It can contain any node.';

/**
 * 'Express' starts selected because its `selectedValue` equals its `value`. The cool box is built
 * without the helper, so it has neither a `value` nor a `formId`.
 */
export const examples: Examples = {
  'A single option that can be turned on and off': option('Gift wrap', { variant: 'multiple' }),
  'Selected at first': option('Express', { selectedValue: 'Express' }),
  'With more content': node(
    'optionSelect',
    { variant: 'multiple', shrinkWrap: false, child: column([text('Cool box'), note('Stays below 5° for six hours')]) },
    'cool_box',
  ),
  'The kinds "positive" and "negative"': [
    option('Complete', { variant: 'multiple', kind: 'positive', value: true }),
    option('Damaged', { variant: 'multiple', kind: 'negative', value: true }),
  ],
  'Corners and shadow': [
    option('Small', { variant: 'multiple', corner: 'small' }),
    option('Large', { variant: 'multiple', corner: 'large', elevation: true }),
  ],
  Disabled: option('On Sunday', { enabled: false }),
};
