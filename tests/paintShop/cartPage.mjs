// The cart page, with everything that an order needs.
import {
  button,
  column,
  follow,
  form,
  node,
  open,
  post,
  replaceNode,
  set,
  state,
  text,
  trayOpener,
} from './documents.mjs';
import { branches, calculateSum, colours, extras, finishes, formatDollars, payments } from './goods.mjs';
import { createCartLabel } from './paintPage.mjs';

/**
 * Two litres of matt sky blue with a roller become "Sky blue, matt, 2 l + Roller".
 */
const describeLine = ({ colour, finish, litres, withExtras }) =>
  [
    `${colours[colour].name}, ${finishes[finish].name.toLowerCase()}, ${litres} l`,
    ...withExtras.map((id) => extras[id].name),
  ].join(' + ');

/**
 * The `nodeId` of the column lets `createCartUpdates` replace all lines at once. Each quantity
 * posts the ID of its line, so the shop can tell which amount has changed. If `end` changes, the
 * limit in the shoppers' `changeAmount` has to change too.
 */
const createLines = (customer) =>
  column(
    customer.lines.map((line) =>
      node('row', {
        nodeId: `line-${line.id}`,
        children: [
          node('expanded', { child: text(describeLine(line)) }),
          node('quantity', {
            identifier: line.id,
            semanticLabel: describeLine(line),
            initialValue: line.amount,
            end: 9,
            onChanged: post('/api/cart/amount', { line: line.id }),
          }),
        ],
      }),
    ),
    { nodeId: 'lines' },
  );

// The branch is only sent with the order. The shop doesn't store it, so the page has no initial value for it.
const branchDropdown = node('singleSelectionDropdown', {
  formId: 'branch',
  label: 'Where do you collect it?',
  placeholderButtonText: 'Choose a branch',
  children: Object.entries(branches).map(([value, label]) => node('option', { label, value })),
});

/**
 * A date such as "2026-03-06" is read as midnight in UTC, so it is also formatted in UTC; a time
 * zone to the west would show the day before. It takes any object with a `day`, so it serves
 * customers and orders alike.
 */
const formatDay = ({ day }) =>
  day ? new Date(day).toLocaleDateString('en-US', { dateStyle: 'full', timeZone: 'UTC' }) : 'Choose a day';
/**
 * The last day is 13 days after today in UTC, which makes 14 days including today: on March 6 it
 * is March 19. The `nodeId` lets `createCartUpdates` show the new day after a choice.
 */
const createDayPicker = (customer) =>
  node('trayDatePicker', {
    nodeId: 'day',
    calendarVariant: 'twoWeek',
    lastDay: new Date(Date.now() + 13 * 86_400_000).toISOString().slice(0, 10),
    child: trayOpener('Day', formatDay(customer)),
    onDaySelected: post('/api/cart/day'),
  });

/**
 * Sends a choice at once, and also puts it into the page's state, which the order includes. The order may arrive before
 * the choice.
 */
const storeChoice = (name) =>
  post(`/api/cart/${name}`, {}, { reactions: [set('checkout', name, '[var:system:inputResult]')] });

/**
 * The control names its selection by position, so "Cash", at index 1, becomes "middle". There are
 * three positions, so a fourth payment would have no initial selection.
 */
const createPaymentChoice = (customer) =>
  node(
    'segmentedControls',
    {
      semanticLabel: 'Payment',
      items: payments,
      initialSelection: ['left', 'middle', 'right'][payments.indexOf(customer.payment)],
      onChanged: storeChoice('payment'),
    },
    'payment',
  );

/**
 * The two wishes travel differently: the toggle is stored at once, while the note is an input of
 * the form and waits for the order. `call` is a text, hence the comparison with "true"; the text
 * "false" would itself count as true.
 */
const createWishesTray = (customer) =>
  node(
    'tray',
    {
      trayType: 'closable',
      child: trayOpener('Anything else?'),
      content: column([
        node(
          'toggle',
          { label: 'Call me before', value: customer.call === 'true', onChanged: storeChoice('call') },
          'call',
        ),
        node('inputTextArea', { label: 'Note', formId: 'note', isRequired: false, paddingTop: 'qx-space-4' }),
      ]),
    },
    'wishes',
  );

/**
 * Both variants have the same `nodeId`, so one can take the place of the other. The error text
 * follows `wrong` in the state "voucher", and any change of the input resets it, so that an old
 * error doesn't stay beside a new code.
 */
const createVoucherField = ({ voucher }) =>
  voucher
    ? text(`Voucher ${voucher}`, { nodeId: 'voucher' })
    : node('row', {
        nodeId: 'voucher',
        children: [
          node('expanded', {
            child: node('inputText', {
              label: 'Voucher',
              formId: 'code',
              isRequired: false,
              context: state('voucher', { wrong: '' }),
              errorText: follow('wrong'),
              onChanged: { type: 'internal', reactions: [set('voucher', 'wrong', '')] },
            }),
          }),
          button('Use it', post('/api/cart/voucher'), { size: 'small', shrinkWrapText: true }),
        ],
      });

/**
 * The order carries the sum and the day that this page was built with, so the button has to be
 * replaced whenever one of them changes. `fromContext` names the state into which `storeChoice`
 * writes. The sum is sent unformatted: 28 dollars less 10 percent is sent as "25.2" and shown as
 * "$25.20". Amounts can go down to 0, so a cart with lines can still cost nothing, and then the
 * button is disabled. `loading` is reset by the fallback here or by `createCartUpdates`.
 */
const createOrderButton = (customer) =>
  button(
    `Order for ${formatDollars(calculateSum(customer))}`,
    post(
      '/api/cart/order',
      {
        sum: String(calculateSum(customer)),
        day: customer.day,
        key: customer.nextOrder,
        fromContext: 'checkout',
        openPageUnsure: '/orders',
      },
      {
        reactions: [set('order', 'loading', true)],
        reactionsFallback: [set('order', 'loading', false)],
      },
    ),
    {
      nodeId: 'order',
      disabled: calculateSum(customer) === 0,
      context: state('order', { loading: false }),
      loading: follow('loading', false),
    },
  );

const page = (title, body, more) => ({
  type: 'page',
  appBar: node('topNavigation', { title, semanticBack: 'Back' }),
  body,
  ...more,
});

/**
 * The label of the cart is set for an empty cart too, so that it doesn't keep an old value.
 */
export function createCartPage(customer) {
  const action = { reactions: [set('cart', 'label', createCartLabel(customer))] };
  if (!customer.lines.length)
    return { action, render: [page('Your cart', [text('It is empty', { padding: 'qx-space-4' })])] };
  const parts = [
    createLines(customer),
    branchDropdown,
    createDayPicker(customer),
    createPaymentChoice(customer),
    createWishesTray(customer),
    createVoucherField(customer),
  ];
  // The state starts with the stored payment and call, so an order includes them even if the
  // shopper changes neither. Its ID has to match the one in `storeChoice` and `createOrderButton`.
  const context = state('checkout', { payment: customer.payment, call: customer.call });
  return {
    action,
    render: [
      page('Your cart', [form(parts, { context })], {
        bottomBar: column([createOrderButton(customer)], { padding: 'qx-space-4' }),
      }),
    ],
  };
}

/** Updates those parts of the open cart that show the sum or the day. */
export const createCartUpdates = (customer) => ({
  cleanAllCache: true,
  reactions: [set('cart', 'label', createCartLabel(customer)), set('order', 'loading', false)],
  partialUpdates: [
    replaceNode(createLines(customer)),
    replaceNode(createDayPicker(customer)),
    replaceNode(createOrderButton(customer)),
  ],
});

/**
 * This page depends on no customer, so a single object is enough. It has the same title as the
 * cart.
 */
export const signInPage = page('Your cart', [
  button(
    'Sign in',
    { type: 'get', url: 'action:open_oauth_journey', parameters: { journey: 'sign_in' } },
    { padding: 'qx-space-4' },
  ),
]);

/**
 * `order.sum` has to be a number, because `formatDollars` calls `toFixed` on it, although the
 * order button sends the sum as text. `order.branch` has to be a key of `branches`.
 */
export const createOrdersPage = ({ orders }) => ({
  render: [
    page('Your orders', [
      ...orders.map((order) =>
        node('listItem', { text: `${formatDollars(order.sum)}, ${branches[order.branch]}`, subText: formatDay(order) }),
      ),
      button('Mix another paint', open('/paint'), { padding: 'qx-space-4' }),
    ]),
  ],
});
