import { footerEntries } from './menu';
import { column, heading, node, note, openPageAction, type PageDocument, type PageNode, verticalSpace } from './nodes';
import { pageWithTabBar } from './pageWithTabBar';
import { linkRow, listCard } from './parts';
import { svgPictureUrl } from './pictures';
import type { ShopRequest, ShopResponse } from './shopRequest';

/** The account page: a greeting or an invitation to sign in, and links to settings such as the language. */
export function accountPage(request: ShopRequest): PageDocument {
  const { visitor } = request;
  const parts = [
    ...(visitor ? greeting(visitor) : [signInInvitation(request)]),
    verticalSpace(28),
    listCard(footerEntries.map(({ title, iconName, path }) => linkRow(title, iconName, openPageAction(path)))),
    ...(visitor ? [verticalSpace(28), signOutButton] : []),
  ];
  return pageWithTabBar(request, '/account', {
    title: 'Your account',
    body: [column(parts, { padding: 'qx-space-4' })],
  });
}

/** A card that invites the shopper to sign in. */
export function signInInvitation(request: ShopRequest, pathAfterSignIn?: string): PageNode {
  return node('card', {
    bottomPadding: 0,
    header: node('image', {
      path: svgPictureUrl(request.baseUrl, 'banner_delivery'),
      aspectRatio: 'rectangle2',
      fill: 'fill',
    }),
    child: column([
      heading('Your orders, on every phone'),
      verticalSpace(4),
      note('Sign in to see what you have ordered.'),
      verticalSpace(16),
      signInButton(request, pathAfterSignIn),
    ]),
  });
}

/** A button that starts the sign-in. After the sign-in, the app opens `pathAfterSignIn`. */
export function signInButton({ phoneId }: ShopRequest, pathAfterSignIn = '/account'): PageNode {
  const parameters = {
    journey: 'sign_in_',
    prompt_values: 'login',
    redirectPath: pathAfterSignIn,
    countryErrorFallbackPath: '/languages?after=sign-in',
    // The account may belong to another country than the one chosen in the app. In that case, the sign-in server stores
    // the account's country under this phone ID, and the page "/languages" offers that country.
    'additional-phone': phoneId,
    skeleton: 'spinner',
  };
  const onTap = { type: 'get', url: 'action:open_oauth_journey', parameters };
  return node('button', { text: 'Sign in', size: 'large', shrinkWrapText: false, onTap });
}

function greeting({ givenName, email }: NonNullable<ShopRequest['visitor']>): PageNode[] {
  return [
    heading(`Hello, ${givenName}`, { fontSize: 'qx-font-size-7', lineHeight: 'qx-font-line-height-8' }),
    note(email),
  ];
}

const signOutButton = node('button', {
  text: 'Sign out',
  variant: 'secondary',
  size: 'large',
  shrinkWrapText: false,
  onTap: { type: 'get', url: 'action:logout', parameters: { skeleton: 'spinner' } },
});

/**
 * GET /api/address: makes the app store the ID of the account's delivery address. Each account has only one address, so
 * the account's ID is also the ID of the address.
 */
export function saveAddressId({ visitor }: ShopRequest): ShopResponse | undefined {
  return visitor && { action: { save: { preferences: { 'x-address-id': visitor.id } } } };
}
