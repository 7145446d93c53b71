/*
 * Builds sample nodes of the type "inputText" as plain data, grouped under titles that say what
 * each sample shows. Nothing is validated or formatted here: the rules are only written into the
 * parameters, and take effect once a field is drawn from them and the shopper types.
 */
import { type Examples, node, openPageAction, postAction } from '../../../../sample-backend/nodes';

export const about = 'A text field with one line.';

/**
 * Gives the pattern that a character must match to stand in for "#" in a mask. Both phone masks
 * share it, so they differ only in length: the first has room for 2 + 4 + 4 = 10 digits, the
 * second for 11. The shortest mask with enough room is used, so an eleventh digit switches to the
 * second.
 */
const digits = { '#': '[0-9]' };

/**
 * A value is one node or a list of nodes. The limits in the rules decide what can be tried out.
 * The tip has 8 "#", so typing 5 shows "0,05" and a ninth digit is refused. For the guests, 41 is
 * refused at once because of the maximum, but 0 stays until the shopper leaves the field and then
 * becomes 1.
 */
export const examples: Examples = {
  'With a label': node('inputText', { label: 'Street and number', placeHolder: '12 Harbour Street', formId: 'street' }),
  'An optional field with a help text': node('inputText', {
    label: 'Floor',
    hintText: 'So that nobody has to ring at every door.',
    isRequired: false,
    optionalText: 'optional',
    formId: 'floor',
    size: 'large',
  }),
  'With an error message': node('inputText', {
    label: 'Voucher',
    initialValue: 'SUMMER',
    errorText: 'This voucher has expired.',
    formId: 'voucher',
  }),
  'Validators: required, and characters that are not allowed': node('inputText', {
    label: 'Name on the bell',
    formId: 'bell',
    keyboardType: 'name',
    validators: [{ required: 'Tell us whose bell to ring.' }, { '[0-9]': 'A name has no digits.' }],
  }),
  'A phone number with two possible formats': node('inputText', {
    label: 'Phone',
    keyboardType: 'phone',
    placeHolder: '(11) 98765-4321',
    formId: 'phone',
    inputFormatters: [
      { mask: { format: '(##) ####-####', filter: digits } },
      { mask: { format: '(##) #####-####', filter: digits } },
    ],
  }),
  'An amount of money': node('inputText', {
    label: 'Tip',
    keyboardType: 'number',
    prefixWidget: node('text', { text: 'R$' }),
    formId: 'tip',
    inputFormatters: [{ currency: { format: '###.###,##' } }],
  }),
  'A number with a minimum and a maximum': node('inputText', {
    label: 'How many guests?',
    keyboardType: 'number',
    initialValue: '4',
    formId: 'guests',
    inputFormatters: [{ range: { min: 1, max: 40 } }],
  }),
  'A password': node('inputText', {
    label: 'Password',
    obscure: true,
    showPasswordText: 'Show',
    hidePasswordText: 'Hide',
    formId: 'password',
    size: 'large',
  }),
  'With an icon before the text and a button after it': node('inputText', {
    label: 'Voucher',
    prefixIcon: { iconName: 'tag' },
    suffixWidget: node('textButton', { label: 'Use it', onPressed: postAction('/api/voucher') }),
    formId: 'voucher',
    size: 'large',
  }),
  'Disabled, and read-only': [
    node('inputText', { label: 'Country', initialValue: 'Portugal', enabled: false, formId: 'country' }),
    node('inputText', {
      label: 'Order number',
      initialValue: '2026-1184',
      readOnly: true,
      formId: 'order',
      paddingTop: 16,
    }),
  ],
  'Custom styles': node('inputText', {
    label: 'Message on the card',
    initialValue: 'Happy birthday!',
    bold: true,
    textAlign: 'center',
    formId: 'message',
    styleOverrides: {
      backgroundColor: 'qx-color-semantic-info-background',
      enabledBorderColor: 'qx-color-semantic-info-text',
      borderRadius: 'qx-radius-8',
      boxSize: 56,
      inputTextLabelStyleOverrides: { labelFontSize: 'qx-font-size-4' },
    },
  }),
  'With an action of the type "search", it looks like a search field': node('inputText', {
    placeHolder: 'Search for products',
    onChanged: { ...openPageAction('/search'), type: 'search' },
  }),
};
