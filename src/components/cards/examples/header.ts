/*
 * Sample documents for the `header` component, from a lone title to one with a node on either
 * side.
 */
import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

export const about =
  'The heading of a section: a title, with an optional icon before it and an optional text after it.';

/**
 * The two "Delivery" samples differ in `columnFormat` and in the length of `info`: a short text
 * fits beside the title, a long one gets its own line below. `contentPadding` is 0 unless given,
 * so the samples with a background set 16 to keep the text off its edge. Keep `danger` in the last
 * one, since it exercises the conversion of older colour names.
 */
export const examples: Examples = {
  'A title': node('header', {
    title: text('Popular now', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
  }),
  'With an icon and a text': node('header', {
    indicator: node('icon', { iconName: 'clock', iconSize: 'large' }),
    title: text('Delivery', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
    info: note('25 minutes'),
  }),
  'With the text below the title': node('header', {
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
  'Background and padding': node('header', {
    title: text('Your order', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-5' }),
    info: note('3 products'),
    background: 'qx-custom-surface-secondary',
    contentPadding: 16,
  }),
  'An older document with an older colour name': node('header', {
    title: text('Closed today', { color: 'qx-custom-white' }),
    background: 'danger',
    contentPadding: 16,
  }),
};
