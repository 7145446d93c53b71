/*
 * Supplies the introduction and the captioned sample nodes for the divider, as plain data.
 */
import { type Examples, horizontalSpace, node, row, text } from '../../../../sample-backend/nodes';

export const about = 'A line that separates two things.';

/**
 * The vertical line has no length of its own: "stretch" makes it as high as the box of 48, less
 * its margins. The `center` nodes keep the texts in the middle of that height. Current margins are
 * names such as "qx-space-2", while the older form gives them as numbers of pixels.
 */
export const examples: Examples = {
  'Between two lines of text': [text('Sparkling water'), node('divider'), text('Orange juice')],
  'Colour, thickness and margins': [
    text('Delivery'),
    node('divider', {
      styleOverrides: { color: 'qx-color-neutral-30', size: 1, topMargin: 'qx-space-2', bottomMargin: 'qx-space-2' },
    }),
    text('Pick-up'),
    node('divider', {
      styleOverrides: { color: 'qx-color-neutral-20', size: 8, topMargin: 'qx-space-6', bottomMargin: 'qx-space-6' },
    }),
    text('Payment'),
  ],
  'A vertical line in a row': node('sizedBox', {
    height: 48,
    child: row(
      [
        node('center', { child: text('25 min') }),
        horizontalSpace(16),
        node('divider', {
          orientation: 'vertical',
          styleOverrides: { topMargin: 'qx-space-2', bottomMargin: 'qx-space-2' },
        }),
        horizontalSpace(16),
        node('center', { child: text('1.2 km') }),
      ],
      { crossAxisAlignment: 'stretch' },
    ),
  }),
  'An older document: "color" and margins in pixels': node('divider', {
    color: 'danger',
    topMargin: 8,
    bottomMargin: 8,
  }),
};
