import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

export const about = 'The head of a section: a title between an indicator and a piece of information.';

export const examples: Examples = {
  'A title': node('header', {
    title: text('Popular now', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
  }),
  'With an indicator and an information': node('header', {
    indicator: node('icon', { iconName: 'clock', iconSize: 'large' }),
    title: text('Delivery', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
    info: note('25 minutes'),
  }),
  'The information below': node('header', {
    indicator: node('icon', { iconName: 'clock', iconSize: 'large' }),
    title: text('Delivery', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
    info: note('Between 18:40 and 18:55 at 12 Harbour Street'),
    columnFormat: true,
  }),
  'A long title': node('header', {
    indicator: node('icon', { iconName: 'clock', iconSize: 'large' }),
    title: text('Everything for an evening with friends on the balcony', {
      fontFamily: 'qx-font-family-heading',
      fontSize: 'qx-font-size-5',
      wrapWords: false,
    }),
    info: note('12 products'),
  }),
  'Background and space': node('header', {
    title: text('Your order', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
    info: note('3 products'),
    background: 'qx-custom-surface-secondary',
    contentPadding: 16,
  }),
  'An older document: a colour by its older name': node('header', {
    title: text('Closed today', { color: 'qx-custom-white' }),
    background: 'danger',
    contentPadding: 16,
  }),
};
