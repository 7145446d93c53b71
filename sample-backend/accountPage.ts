import type { Answer, Call } from './call';
import { mainPage } from './mainPage';
import { lasting } from './menu';
import { column, heading, node, note, open, type PageNode, space } from './nodes';
import { entry, list } from './parts';
import { pictureAddress } from './pictures';

/** Who is signed in, or can be, and what shoppers look for beside the shop itself. */
export function accountPage(call: Call) {
  const { visitor } = call;
  const parts = [
    ...(visitor ? greeting(visitor) : [invitation(call)]),
    space(28),
    list(lasting.map(({ title, iconName, address }) => entry(title, iconName, open(address)))),
    ...(visitor ? [space(28), signOut] : []),
  ];
  return mainPage(call, '/account', { title: 'Your account', body: [column(parts, { padding: 'qx-space-4' })] });
}

/** For whoever is signed out. */
export function invitation(call: Call, after?: string): PageNode {
  return node('card', {
    bottomPadding: 0,
    header: node('image', {
      path: pictureAddress(call.origin, 'banner_delivery'),
      aspectRatio: 'rectangle2',
      fill: 'fill',
    }),
    child: column([
      heading('Your orders, on every phone'),
      space(4),
      note('Sign in to see what you have ordered.'),
      space(16),
      signInButton(call, after),
    ]),
  });
}

/** Leads to the page `after` that. */
export function signInButton({ phone }: Call, after = '/account'): PageNode {
  const parameters = {
    journey: 'sign_in_',
    prompt_values: 'login',
    redirectPath: after,
    countryErrorFallbackPath: '/languages?after=sign-in',
    // The authorization server tells the shop on which phone an account is not at home.
    'additional-phone': phone,
    skeleton: 'spinner',
  };
  const onTap = { type: 'get', url: 'action:open_oauth_journey', parameters };
  return node('button', { text: 'Sign in', size: 'large', shrinkWrapText: false, onTap });
}

function greeting({ givenName, email }: NonNullable<Call['visitor']>): PageNode[] {
  return [
    heading(`Hello, ${givenName}`, { fontSize: 'qx-font-size-7', lineHeight: 'qx-font-line-height-8' }),
    note(email),
  ];
}

const signOut = node('button', {
  text: 'Sign out',
  variant: 'secondary',
  size: 'large',
  shrinkWrapText: false,
  onTap: { type: 'get', url: 'action:logout', parameters: { skeleton: 'spinner' } },
});

/** GET /api/address: where the app learns to which address an account's orders go. */
export function accountAddress({ visitor }: Call): Answer | undefined {
  return visitor && { action: { save: { preferences: { 'x-address-id': visitor.id } } } };
}
