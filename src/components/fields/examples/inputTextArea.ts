/*
 * Builds sample nodes for text fields with several lines, as plain data under descriptive titles.
 * The last sample gets its lines from "maxLines" on an "inputText" instead of from the type
 * "inputTextArea".
 */
import { type Examples, node, postAction } from '../../../../sample-backend/nodes';

export const about = 'A text field with several lines. It grows with the text.';

/**
 * The placeholder is spelled "placeholder" for an "inputTextArea" but "placeHolder" for an
 * "inputText". The counter counts visible characters, so a letter with a combining accent uses one
 * of the 120. An "onFocusChange" action runs on entering the field as well as on leaving it.
 */
export const examples: Examples = {
  'With a counter': node('inputTextArea', {
    label: 'A note for the courier',
    placeholder: 'The bell is broken, please knock.',
    maxCharacter: 120,
    counter: true,
    formId: 'note',
    styleOverrides: { minLines: 3 },
  }),
  'An optional field with a help text': node('inputTextArea', {
    label: 'What was wrong?',
    hintText: 'Tell us which products, and what we should know about them.',
    isRequired: false,
    optionalText: 'optional',
    formId: 'complaint',
  }),
  'With an error message': node('inputTextArea', {
    label: 'Message on the card',
    initialValue: 'Happy birthday!\nWith love from all of us',
    errorText: 'Two lines are too long for this card.',
    formId: 'card',
  }),
  Disabled: node('inputTextArea', { label: 'Note', initialValue: 'Left at the door.', disabled: true }),
  'Sends the text when the shopper leaves the field': node('inputTextArea', {
    label: 'A note for the farmer',
    formId: 'note',
    onFocusChange: postAction('/api/checkout/keep', { about: 'note' }),
  }),
  'An "inputText" with several lines': node('inputText', {
    label: 'Directions',
    placeHolder: 'Second entrance, behind the bakery',
    maxLines: 4,
    formId: 'directions',
  }),
};
