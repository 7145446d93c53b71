import { type Examples, node, send } from '../../../../sample-backend/nodes';

export const about = 'A field for several lines of text. It grows with them.';

export const examples: Examples = {
  'With a counter': node('inputTextArea', {
    label: 'A note for the courier',
    placeholder: 'The bell is broken, please knock.',
    maxCharacter: 120,
    counter: true,
    formId: 'note',
    styleOverrides: { minLines: 3 },
  }),
  'With help, and one that may stay empty': node('inputTextArea', {
    label: 'What was wrong?',
    hintText: 'Tell us which products, and what we should know about them.',
    isRequired: false,
    optionalText: 'optional',
    formId: 'complaint',
  }),
  'Something is wrong': node('inputTextArea', {
    label: 'Message on the card',
    initialValue: 'Happy birthday!\nWith love from all of us',
    errorText: 'Two lines are too long for this card.',
    formId: 'card',
  }),
  Locked: node('inputTextArea', { label: 'Note', initialValue: 'Left at the door.', disabled: true }),
  'Told when the shopper leaves it': node('inputTextArea', {
    label: 'A note for the farmer',
    formId: 'note',
    onFocusChange: send('/api/checkout/keep', { about: 'note' }),
  }),
  'An "inputText" with several lines': node('inputText', {
    label: 'Directions',
    placeHolder: 'Second entrance, behind the bakery',
    maxLines: 4,
    formId: 'directions',
  }),
};
