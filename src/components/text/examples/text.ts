/*
 * Builds sample texts, grouped under titles that say what each group shows. The groups are made
 * once, when the module loads, by calling `text` with the content and, where needed, an object of
 * properties. A group holds either a single node or a list of them. The property names and token
 * values are those of `TextDefinition`, so a change there has to be followed here.
 */
import { type Examples, text } from '../../../../sample-backend/nodes';

/**
 * Shared by the samples about wrapping, shrinking and cutting. Some two-line samples join it to
 * itself, because `textOverflow` only shows once a text is still too long at its smallest size.
 */
const long =
  'Organic fair-trade bananas from the sunny side of the island, ripe, sweet and delivered to your door this evening';

export const about = 'A text. Without other settings it has the font, size and colour of the theme.';

/**
 * Some samples depend on how Text.tsx combines properties. With `fontSize` 8 and `maxFontSize` 4,
 * the CSS becomes max(size 1, min(size 4, size 8)), so the maximum wins over the wish, and the
 * default minimum still applies. The long German word has no line limit, yet it is measured and
 * can shrink, because `wrapWords: false` alone is enough for that. In the custom styles, "w800"
 * turns into the weight 800, and the font name is put in front of the system fonts.
 */
export const examples: Examples = {
  Default: [text('Fresh from the market'), text(long)],
  Sizes: [
    text('Fresh fruit and vegetables', { fontSize: 'qx-font-size-1' }),
    text('Fresh fruit and vegetables', { fontSize: 'qx-font-size-2' }),
    text('Fresh fruit and vegetables', { fontSize: 'qx-font-size-3' }),
    text('Fresh fruit and vegetables', { fontSize: 'qx-font-size-4' }),
    text('Fresh fruit and vegetables', { fontSize: 'qx-font-size-5' }),
    text('Fresh fruit and vegetables', { fontSize: 'qx-font-size-6' }),
    text('Summer deals', { fontSize: 'qx-font-size-7' }),
    text('Summer deals', { fontSize: 'qx-font-size-8' }),
    text('Summer deals', { fontSize: 'qx-font-size-9' }),
  ],
  'Headings and weights': [
    text('Your basket', { fontFamily: 'qx-font-family-heading', fontSize: 'qx-font-size-6' }),
    text('Delivery today', { fontWeight: 'qx-font-weight-semibold' }),
    text('Delivery today', { fontWeight: 'qx-font-weight-medium' }),
    text('Delivery today', { italic: true }),
  ],
  Colours: [
    text('In stock', { color: 'qx-color-semantic-success-text' }),
    text('Only 2 left', { color: 'qx-color-semantic-warning-text' }),
    text('Sold out', { color: 'qx-color-semantic-error-text' }),
  ],
  'Values of "decorations"': [
    text('€ 4.99', { decorations: ['lineThrough'] }),
    text('Terms of delivery', { decorations: ['underline'] }),
    text('Both at once', { decorations: ['underline', 'lineThrough'] }),
  ],
  Alignment: [
    text('Left', { align: 'left' }),
    text('Centre', { align: 'center' }),
    text('Right', { align: 'right' }),
    text(long, { align: 'justify' }),
  ],
  'Line height': text(long, { fontSize: 'qx-font-size-2', lineHeight: 'qx-font-line-height-6' }),
  'One line: a long text shrinks, and is then cut off': [
    text('Organic fair-trade bananas, ripe and sweet', { maxLines: 1 }),
    text(long, { maxLines: 1, textOverflow: 'fade' }),
    text(long, { maxLines: 1, textOverflow: 'ellipsis' }),
    text(long, { maxLines: 1, textOverflow: 'clip' }),
  ],
  'Two lines': [
    text(long, { maxLines: 2 }),
    text(`${long}. ${long}`, { maxLines: 2, textOverflow: 'fade' }),
    text(`${long}. ${long}`, { maxLines: 2, textOverflow: 'ellipsis' }),
    text(`${long}. ${long}`, { maxLines: 2, textOverflow: 'clip' }),
  ],
  'With a minimum and a maximum font size': [
    text(long, { maxLines: 2, fontSize: 'qx-font-size-6', minFontSize: 'qx-font-size-4', textOverflow: 'ellipsis' }),
    text('Never larger than 18', { fontSize: 'qx-font-size-8', maxFontSize: 'qx-font-size-4' }),
  ],
  'Without splitting words': text('Donaudampfschifffahrtsgesellschaft', {
    fontSize: 'qx-font-size-7',
    wrapWords: false,
  }),
  'Custom styles': [
    text('Flash sale', { styleOverrides: { fontSize: 30, fontWeight: 'w800', lineHeight: 36, fontFamily: 'Barlow' } }),
    text('One and a half times the size', { textScaleFactor: 1.5 }),
  ],
  'From right to left': text('موز عضوي طازج!', { textDirection: 'rtl' }),
  'With a different text for screen readers': text('1 kg · € 1.99', { semanticLabel: 'One kilogram for 1 euro 99' }),
};
