/*
 * Provides sample buttons that load, reload, change or close a page. An example is one node, or a
 * list of nodes if the button needs another one beside it, such as a text field. `page_content` is
 * a parameter of text, so the page in it is turned into JSON first.
 */
import { type ActionExamples, actionButton, node, text } from '../../../../sample-backend/nodes';

const name = node('inputText', { label: 'Your name', formId: 'name', paddingBottom: 'qx-space-2' });

/**
 * The tray in the last example has `openOnLoad`, because the button that closes it is part of the
 * tray's own content.
 */
export const examples: ActionExamples = {
  'action:load_page': {
    'Replaces this page with another one': actionButton('Show the shop', 'action:load_page', { path: '/home' }),
  },
  'action:reload_page': {
    'With a placeholder while the page loads': actionButton('Load it again', 'action:reload_page', {
      skeleton: 'spinner',
    }),
  },
  'action:fetch_or_reload': {
    'Sends a text that was typed': [
      name,
      actionButton('Send it', 'action:fetch_or_reload', { url: '/api/example', type: 'post', size: 'large' }),
    ],
  },
  'action:update_page_parameters': {
    'Sorts a list': actionButton('Cheapest first', 'action:update_page_parameters', {
      sort: 'price',
      url: '/api/example',
    }),
  },
  'action:update_page_content': {
    'Shows a page without a request': actionButton('Show it', 'action:update_page_content', {
      page_content: JSON.stringify({ type: 'page', body: [text('This page came with the button.')] }),
    }),
  },
  'action:close_page': { 'Returns to the previous page': actionButton('Back', 'action:close_page') },
  'Galvor:popScreen': {
    'Closes a tray': node('tray', {
      openOnLoad: true,
      child: text('What is in it?'),
      content: actionButton('Close', 'Galvor:popScreen'),
    }),
  },
};
