/*
 * Builds sample documents for "expandableSections", one for each starting state and one with its
 * own icon, speed and action. Each example has its own title and content.
 */
import { type Examples, node, openPageAction, text } from '../../../../sample-backend/nodes';

export const about = 'A card with a title. A tap on the title shows or hides the content.';

/**
 * Used by the closed example through the shorthand `content`, so renaming this constant would
 * change the parameter.
 */
const content = text('We deliver every day from 8:00 to 23:00. Your order is with you in about 25 minutes.');

/**
 * The first example leaves out `state` and relies on the default "collapsed". The duration of 600
 * is twice the default of 300, and the long title of that example tests how the header wraps.
 */
export const examples: Examples = {
  Closed: node('expandableSections', { title: 'When do you deliver?', content }, 'closed'),
  'Open at first': node(
    'expandableSections',
    { title: 'Can I change my order?', state: 'expanded', content: text('Yes, until it is packed.') },
    'open',
  ),
  'With a line below the title': node(
    'expandableSections',
    { title: 'What does it cost?', state: 'expandedWithDivider', content: text('Nothing above €20.') },
    'line',
  ),
  'Slower, with a custom icon and an action': node(
    'expandableSections',
    {
      title: 'Where is my order, and who brings it to me at this time of the day?',
      durationAnimation: 600,
      onHeaderTap: { type: 'get', url: '/api/cart/show' },
      content: node('button', { text: 'Show the cart', onTap: openPageAction('/cart') }),
      styleOverrides: { iconHeader: 'chevron_down', iconColor: 'qx-color-semantic-error-basis' },
    },
    'slow',
  ),
};
