/*
 * Provides examples for actions that are chosen by their type, where the URL is a separate
 * argument of the button. For scrolling, the `widgetKey` of the button must equal the `scrollKey`
 * of the target, here "end". The empty box with a height of 1200 pushes that target down, so that
 * there is a distance to scroll.
 */
import { type ActionExamples, actionButton, node, setEntry, text, wrap } from '../../../../sample-backend/nodes';

const name = node('inputText', { label: 'Your name', formId: 'name', paddingBottom: 'qx-space-2' });
/**
 * The id and the path tie three places together: this context, the entry that `choice` sets, and
 * the `reactivePath` of the text. If one is renamed alone, the text no longer follows the buttons.
 */
const order = { id: 'order', contextData: [{ path: 'size', value: 'Small' }] };
/**
 * A tap on "Large" sets `size` in the context `order` from "Small" to "Large", without a URL.
 */
const choice = (size: string) =>
  node('button', {
    text: size,
    size: 'small',
    onTap: { type: 'internal', reactions: [setEntry('order', 'size', size)] },
  });

/** Examples of actions that have a URL and a type, such as "get" or "post". */
export const examples: ActionExamples = {
  'type:get': {
    'Sends a text that was typed': [name, actionButton('Greet me', '/api/example', { greeting: 'Hello' })],
  },
  'type:post': {
    'Adds a product to the cart': actionButton(
      'Add a cola',
      '/api/cart/change',
      { identifier: 'cola', quantity: '1', openPageSuccess: '/cart' },
      'post',
    ),
  },
  'type:navigation': {
    'Opens a page': actionButton('Show the cart', '/cart', {}, 'navigation'),
    'Opens a page and closes all others': actionButton(
      'To the shop',
      '/home',
      { clearStack: 'true', introAnimation: 'fade' },
      'navigation',
    ),
  },
  'type:search': {
    'Searches from the second letter on': node('search', {
      hintText: 'Search for products',
      formId: 'words',
      onChanged: { type: 'search', url: '/search', parameters: { minCharToSearch: '2' } },
    }),
  },
  'type:internal': {
    'Changes a text': wrap([
      choice('Small'),
      choice('Large'),
      node('text', { text: { value: '', reactivePath: 'size' }, context: order }),
    ]),
  },
  'type:scrollTo': {
    'Scrolls to the end of the page': [
      actionButton('What is at the end?', '', { widgetKey: 'end' }, 'scrollTo'),
      node('sizedBox', { width: 0, height: 1200 }),
      { ...text('That was all.'), key: 'end', scrollKey: 'end' },
    ],
  },
  'type:productProvider': {
    'Requests a product': actionButton('Is it there?', '/api/example', { id: 'cola' }, 'productProvider'),
  },
};
