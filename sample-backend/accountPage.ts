import type { Answer, Call } from './call';
import { money } from './catalogue';
import { column, heading, node, note, open, type PageNode, space } from './nodes';
import type { Order } from './orders';
import { ordersOf } from './ordersPage';
import { list, section, tabs, topBar } from './parts';
import { pictureAddress } from './pictures';

/** Who is signed in, and what they have ordered. Everybody else can sign in here. */
export function accountPage(call: Call) {
  const { visitor } = call;
  return {
    type: 'page',
    appBar: topBar('Your account', []),
    body: [node('container', { padding: '16', child: visitor ? ownAccount(call, visitor) : invitation(call) })],
    bottomBar: tabs(call, 3),
  };
}

function invitation({ origin }: Call): PageNode {
  return node('card', {
    bottomPadding: 0,
    header: node('image', {
      path: pictureAddress(origin, 'banner_delivery'),
      aspectRatio: 'rectangle1',
      fill: 'fill',
    }),
    child: column([
      heading('Your orders, on every phone'),
      space(4),
      note('Sign in to see what you have ordered, and to order it again.'),
      space(16),
      node('button', { text: 'Sign in', size: 'large', shrinkWrapText: false, onTap: signIn }),
    ]),
  });
}

const signIn = {
  type: 'get',
  url: 'action:open_oauth_journey',
  parameters: {
    journey: 'sign_in_',
    prompt_values: 'login',
    redirectPath: '/account',
    countryErrorFallbackPath: '/languages',
    skeleton: 'spinner',
  },
};

function ownAccount(call: Call, { givenName, email }: NonNullable<Call['visitor']>): PageNode {
  const orders = ordersOf(call);
  return column([
    heading(`Hello, ${givenName}`, { fontSize: 'qx-font-size-7', lineHeight: 'qx-font-line-height-8' }),
    note(email),
    space(28),
    section(
      'Your orders',
      orders.length > 0 ? list(orders.map(orderRow)) : note('Nothing yet. Your first order will be here.'),
    ),
    space(28),
    node('button', {
      text: 'Sign out',
      variant: 'secondary',
      size: 'large',
      shrinkWrapText: false,
      onTap: { type: 'get', url: 'action:logout', parameters: { skeleton: 'spinner' } },
    }),
  ]);
}

function orderRow({ number, total, street }: Order): PageNode {
  return node('listItem', {
    text: `Order ${number} · ${money(total)}`,
    subText: street,
    leadingIcon: { iconName: 'shopping_bag' },
    trailingIcon: { iconName: 'chevron_right' },
    onPressed: open(`/thanks?number=${number}`),
    last: true,
  });
}

/** GET /api/address: where the app learns to which address an account's orders go. */
export function accountAddress({ visitor }: Call): Answer | undefined {
  return visitor && { action: { save: { preferences: { 'x-address-id': visitor.id } } } };
}
