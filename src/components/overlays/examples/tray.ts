/*
 * Builds sample trays, from a plain list of choices to a tray inside another one. All of them come
 * from `tray`, which joins an opener and the content, and derives the key from the opener's words:
 * "Sort by" becomes `sort_by`. Its last argument is spread after `child` and `content`, so an
 * example can set further parameters or replace these two. The lists from `choices` and the
 * buttons of the age question share the single action `close`.
 */
import {
  column,
  type Examples,
  heading,
  node,
  note,
  openPageAction,
  type PageNode,
  text,
  verticalSpace,
} from '../../../../sample-backend/nodes';

/**
 * An opener stands alone and not in a list with other items, so it is marked as the last one.
 */
const opener = (words: string) =>
  node('listItem', { text: words, trailingIcon: { iconName: 'chevron_right' }, last: true });

const close = openPageAction('action:close_page');

/**
 * Only the item at the end gets `last`: with four words that is index 3. Without words the column
 * is empty.
 */
const choices = (...words: readonly string[]) =>
  column(
    words.map((word, index) => node('listItem', { text: word, onPressed: close, last: index === words.length - 1 })),
  );

const orders = ['Our choice', 'Cheapest first', 'Dearest first', 'Newest first'];
/**
 * Index 0 gives "10:00 to 11:00" and index 11 gives "21:00 to 22:00". Twelve rows make a long list
 * below the title that stays in place.
 */
const hours = Array.from({ length: 12 }, (_, index) => `${index + 10}:00 to ${index + 11}:00`);

/** The name of each tray is the name of what opens it. */
const tray = (words: string, content: PageNode, more: object = {}) =>
  node('tray', { child: opener(words), content, ...more }, words.toLowerCase().replaceAll(' ', '_'));

export const about = 'A panel that slides up from the bottom of the screen when its child is tapped.';

/**
 * A value is one node, an array of nodes, or a whole page with a `body`. The example of an older
 * document has no `trayType` and gives its `height` directly, while the example with 200 pixels
 * gives it in `styleOverrides`.
 */
export const examples: Examples = {
  'The type "pulldown": closes with a swipe down, or with a tap next to it': tray('Sort by', choices(...orders), {
    trayType: 'pulldown',
  }),
  'The type "closable": with a close button': tray(
    'About the deposit',
    column([
      heading('Deposit'),
      verticalSpace(8),
      text('You get it back when you return the bottles to any of our drivers.'),
    ]),
    { trayType: 'closable' },
  ),
  'The type "fixedHeader": with a title that doesn\'t scroll': tray('Delivery time', choices(...hours), {
    trayType: 'fixedHeader',
    title: 'When shall we come?',
    list: true,
  }),
  'With a node as the header': tray(
    'Opening hours',
    choices('Monday to Friday: 8:00 to 22:00', 'Saturday: 9:00 to 20:00'),
    {
      trayType: 'fixedHeader',
      headerWidget: column([heading('Harbour Street'), note('Open until 22:00')]),
    },
  ),
  'The type "criticalityHigh", which the back button doesn\'t close': tray(
    'Are you of age?',
    column([
      heading('Are you over 18?'),
      verticalSpace(8),
      text('We have to ask before we sell you beer and wine.'),
      verticalSpace(24),
      node('button', { text: 'I am', shrinkWrapText: false, onTap: close }),
      verticalSpace(8),
      node('outlineButton', { text: 'Not yet', shrinkWrapText: false, onTap: close }),
    ]),
    { trayType: 'criticalityHigh', avoidCloseByNavigation: true },
  ),
  'The types "static" and "top": without a handle or close button': [
    tray('Static', choices('Chosen', 'Not chosen'), { trayType: 'static' }),
    tray('Top', choices('Chosen', 'Not chosen'), { trayType: 'top' }),
  ],
  'With a given height': [
    tray('Half', choices(...orders), { trayType: 'pulldown', screenFraction: 0.45 }),
    tray('Two hundred pixels', choices(...orders), { trayType: 'pulldown', styleOverrides: { height: 200 } }),
  ],
  'Without "modal" and without "dimmer"': [
    tray('Not modal', choices(...orders), { trayType: 'pulldown', modal: false }),
    tray('Not dimmed', choices(...orders), { trayType: 'pulldown', dimmer: false }),
  ],
  'A tray inside another tray': tray(
    'Payment',
    column([
      text('Ends in 4711'),
      verticalSpace(12),
      tray('Another card', choices('Ends in 0815', 'Ends in 1234'), { trayType: 'pulldown' }),
    ]),
    { trayType: 'fixedHeader', title: 'Pay by card' },
  ),
  'Custom padding': tray('Wide', text('Far from the edges.'), {
    trayType: 'closable',
    styleOverrides: { contentPadding: 'qx-space-10', headerPadding: 'qx-space-2' },
  }),
  Disabled: tray('Nothing to choose', text('Nobody sees this.'), { disabled: true }),
  'An older document': tray('Vouchers', text('You have no vouchers yet.'), { title: 'Vouchers', height: 320 }),
  'Opens without a tap': {
    type: 'page',
    body: [
      tray('Welcome', column([heading('Welcome back!'), verticalSpace(8), text('Your last order is one tap away.')]), {
        trayType: 'closable',
        openOnLoad: true,
      }),
    ],
  },
};
