/*
 * Gives sample nodes for the text link, keyed by the title of each example, covering both link
 * types in three sizes, a link without an action, a long text and style overrides.
 */
import { type Examples, node, openPageAction, wrap } from '../../../../sample-backend/nodes';

export const about = 'A link, within a text or on its own.';

/**
 * `In a text` sets no `textLinkType`, so it relies on the default `inLine` and is underlined. The
 * `linkButton` node keeps the older type name on purpose, to show that it gives the same
 * component.
 */
export const examples: Examples = {
  'In a text': wrap(
    ['small', 'medium', 'large'].map((size) =>
      node('textLink', { text: 'Terms of delivery', action: openPageAction('/cart'), size }),
    ),
  ),
  'On its own': wrap(
    ['small', 'medium', 'large'].map((size) =>
      node('textLink', {
        text: 'Forgot your password?',
        action: openPageAction('/cart'),
        textLinkType: 'standAlone',
        size,
      }),
    ),
  ),
  'Without an action': node('textLink', { text: 'Terms of delivery' }),
  'A long text': node('textLink', {
    text: 'How we pick, pack and deliver fruit and vegetables so that they reach you fresh',
    action: openPageAction('/cart'),
  }),
  'Custom styles': node('textLink', {
    text: 'Delete my account',
    action: openPageAction('/cart'),
    styleOverrides: {
      fontColor: 'qx-color-semantic-error-text',
      fontWeight: 'qx-font-weight-semibold',
      fontSize: 'qx-font-size-4',
      padding: 'qx-space-0',
    },
  }),
  'The same component in older documents: "linkButton"': node('linkButton', {
    text: 'Terms of delivery',
    action: openPageAction('/cart'),
  }),
};
