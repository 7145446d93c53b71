/*
 * Builds a sample page with an address form and a button that posts it. A small helper gives the
 * text fields their common look, the form puts them in a column, and the page places the form
 * between a heading and the button.
 */
import { type Examples, heading, node, note, postAction, verticalSpace } from '../../../../sample-backend/nodes';

export const about =
  'A column for form fields. When a button sends a request, the form checks its fields, and sends all their values. Fields outside a form are only sent if the shopper has changed them.';

/**
 * Spreads `more` last, so a caller can override the common properties. The `formId` serves twice:
 * as a property of the field and as the last argument of `node`.
 */
const field = (label: string, formId: string, more: object = {}) =>
  node(
    'inputText',
    { label, formId, size: 'large', inputAction: 'next', paddingBottom: 'qx-space-4', ...more },
    formId,
  );

/**
 * A pattern in `validators` describes wrong input: its message belongs to values that match. "Main
 * Street" has no digit and matches `^[^0-9]*$`, "Main Street 5" doesn't. The phone mask turns
 * eleven digits into 15 characters, while nine digits give 13 and still match `^.{1,13}$`.
 */
const address = node(
  'form',
  {
    crossAxisAlignment: 'stretch',
    mainAxisSize: 'min',
    children: [
      field('Name', 'name', {
        keyboardType: 'name',
        validators: [{ required: 'Tell us whose bell to ring.' }],
      }),
      field('Street and number', 'street', {
        keyboardType: 'streetAddress',
        validators: [{ required: 'Where shall we deliver?' }, { '^[^0-9]*$': 'The number of the house is missing.' }],
      }),
      field('Phone', 'phone', {
        keyboardType: 'phone',
        hintText: 'We only call when we can’t find you.',
        validators: [{ required: 'How can the courier reach you?' }, { '^.{1,13}$': 'Some digits are missing.' }],
        inputFormatters: [{ mask: { format: '(##) #####-####', filter: { '#': '[0-9]' } } }],
      }),
      node('inputTextArea', {
        label: 'A note for the courier',
        isRequired: false,
        optionalText: 'optional',
        formId: 'note',
        maxCharacter: 120,
        counter: true,
      }),
    ],
  },
  'address',
);

/**
 * The button is a sibling of the form, not its child.
 */
export const examples: Examples = {
  'An address': {
    type: 'page',
    body: [
      node('padding', {
        padding: 'qx-space-4',
        child: node('column', {
          crossAxisAlignment: 'stretch',
          mainAxisSize: 'min',
          children: [
            heading('Where shall we deliver?'),
            note('Try to save it as it is.'),
            verticalSpace(16),
            address,
            verticalSpace(16),
            node(
              'button',
              { text: 'Save', onTap: postAction('/address'), size: 'large', shrinkWrapText: false },
              'save',
            ),
          ],
        }),
      }),
    ],
  },
};
