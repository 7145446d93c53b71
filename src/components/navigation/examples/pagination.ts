import { type Examples, node, open } from '../../../../sample-backend/nodes';

const pages = (parameters: Readonly<Record<string, unknown>>) =>
  node('pagination', {
    size: 7,
    preposition: 'of',
    semanticLabel: 'Pages',
    semanticMinus: 'Previous page',
    semanticPlus: 'Next page',
    onChanged: open('/cart'),
    ...parameters,
  });

export const about = 'Goes from page to page. "onChanged" gets the number of the new one as "indexValue".';

export const examples: Examples = {
  'Seven pages': pages({}),
  'In focus': pages({ state: 'focus' }),
  'The number alone': pages({ state: 'filled' }),
  'Out of use': pages({ state: 'disabled' }),
  'Icons and colours of its own': pages({
    styleOverrides: { leftIcon: 'minus', rightIcon: 'plus', iconColor: 'qx-color-brand-primary-basis' },
  }),
};
