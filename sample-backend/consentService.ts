/*
 * Answers the app's consent requests from a table keyed by method and path, and keeps the consent
 * receipts in the database. The handler picks an endpoint, checks the bearer token where the path
 * demands it, reads the body and turns the endpoint's result into a response. A receipt is stored
 * as the raw text of its request, and only after its signature is verified. The preferences
 * endpoint stores no state of its own: it works out the current decisions from the stored receipts
 * at each request.
 */
import { createPublicKey, verify } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { database } from './database';
import { translate } from './languages/translate';
import { sendJson } from './sendJson';
import { loadOrCreateConsentSigningKey } from './settingsByFlag';

/**
 * Simulates the endpoints of a consent service, which stores what each shopper allows. The app calls the service
 * directly, with credentials from its encrypted settings. If the credentials are wrong, an endpoint returns undefined.
 */
const endpoints: Readonly<Record<string, (request: IncomingMessage, body: string) => object | undefined>> = {
  'GET /bannersdk/v2/applicationdata': ({ headers }) => translate(applicationData, String(headers.lang)),
  'POST /api/access/v1/oauth/token': (_, body) =>
    new URLSearchParams(body).get('client_secret') === 'sample-consent-secret' ? { access_token: token } : undefined,
  'GET /api/consentmanager/v1/collectionpoints/notifications/token': () => ({ token: 'notifications' }),
  'GET /api/consentmanager/v1/preferencecenters/shop/datasubjects/preferences': ({ headers }) => ({
    Purposes: loadLatestPurposes(String(headers.identifier)),
  }),
  'POST /request/v1/consentreceipts': storeReceipt,
};
/**
 * The token endpoint hands out this value, and the handler expects it back on the consent manager
 * paths. The functions in `endpoints` read it only when a request arrives, so it can be declared
 * below them.
 */
const token = 'sample-consent-access';

export async function handleConsentServiceRequest(
  path: string,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  // The match is exact, so `path` must come without a query string.
  const endpoint = endpoints[`${request.method} ${path}`];
  if (!endpoint) return sendJson(response, 404);
  // Other paths skip this check. The receipt endpoint reads the same header itself, but expects a
  // signed token there.
  const needsToken = path.startsWith('/api/consentmanager/');
  if (needsToken && request.headers.authorization !== `Bearer ${token}`) return sendJson(response, 401);
  const document = endpoint(request, await text(request));
  // An endpoint signals refusal by returning undefined, which becomes 401. An empty list of
  // purposes is still an object and gives 200.
  sendJson(response, document ? 200 : 401, document);
}

/**
 * Stores a consent receipt if the request has a token signed by the app, and the token and the receipt name the same
 * shopper.
 */
function storeReceipt({ headers }: IncomingMessage, body: string): object | undefined {
  const { identifier } = JSON.parse(body);
  const claims = readVerifiedClaims(headers.authorization ?? '');
  // A valid signature is not enough: a token whose `sub` is "a" can't store a receipt for "b".
  if (!claims || claims.sub !== identifier) return undefined;
  database.prepare('insert into receipts (identifier, document) values (?, ?)').run(identifier, body);
  return { receipt: 'kept' };
}

/** Returns the content of a JSON Web Token, or undefined if the app has not signed it. */
function readVerifiedClaims(authorization: string): { readonly sub?: string } | undefined {
  // The signature covers the encoded text, so the first two parts are joined again undecoded. A
  // missing header yields empty parts, which fail the verification.
  const [header = '', claims = '', signature = ''] = authorization.replace('Bearer ', '').split('.');
  const isValid = verify(
    'sha256',
    Buffer.from(`${header}.${claims}`),
    createPublicKey(loadOrCreateConsentSigningKey()),
    Buffer.from(signature, 'base64url'),
  );
  // The claims are decoded only after the signature has proved valid.
  return isValid ? JSON.parse(Buffer.from(claims, 'base64url').toString()) : undefined;
}

interface Purpose {
  readonly Id: string;
  readonly TransactionType: string;
  readonly CustomPreferences: readonly { readonly Id: string; readonly Options: readonly string[] }[];
}

/** Returns the shopper's latest consent decision for each purpose of data processing. */
function loadLatestPurposes(identifier: string): object[] {
  // Oldest first, because the map below lets the last entry win.
  const rows = database
    .prepare('select document from receipts where identifier = ? order by number')
    .all(identifier) as { document: string }[];
  // A receipt that names only "offers" leaves an earlier decision on "orders" in force.
  const purposes = rows.flatMap(({ document }): Purpose[] => JSON.parse(document).purposes);
  // Later receipts replace earlier ones with the same purpose.
  const latestPurposes = new Map(purposes.map((purpose) => [purpose.Id, purpose]));
  // CONFIRMED becomes ACTIVE, while an unlisted type counts as NO_CONSENT. An option "push"
  // becomes `{ Id: 'push' }`.
  return [...latestPurposes.values()].map(({ Id, TransactionType, CustomPreferences }) => ({
    Id,
    TransactionStatus: { CONFIRMED: 'ACTIVE', WITHDRAWN: 'WITHDRAWN' }[TransactionType] ?? 'NO_CONSENT',
    CustomPreferences: CustomPreferences.map((category) => ({
      Id: category.Id,
      Options: category.Options.map((option) => ({ Id: option })),
    })),
  }));
}

/**
 * For "orders" the labels are "orders_Push" and "orders_Email". The ids "push" and "email" repeat
 * in each purpose, so only the labels tell them apart.
 */
const createChannelOptions = (purpose: string) => [
  {
    id: 'channels',
    name: 'Channels',
    customPreferenceOptions: ['Push', 'Email'].map((name) => ({
      id: name.toLowerCase(),
      label: `${purpose}_${name}`,
    })),
  },
];

/**
 * Each `PurposeId` in `purposesMap` must match an `id` in `purposes`.
 */
const applicationData = {
  culture: {
    BannerData: {
      title: 'Your data, your choice',
      text: 'With your consent we learn what you like and show you offers that fit. The shop works just as well without.',
      acceptAll: 'Allow all',
      refuseAll: 'Only needed',
      choose: 'Choose one by one',
      save: 'Save my choice',
      categories: [
        { id: 'C0001', name: 'Needed', text: 'Your cart, your orders and your sign-in.', alwaysOn: true },
        { id: 'C0002', name: 'Performance', text: 'Tells us where the app is slow or fails.' },
        { id: 'C0004', name: 'Offers for you', text: 'Lets us and our partners see what you like.' },
      ],
    },
    MobileData: {
      ucPurposesData: {
        title: { text: 'How may we write to you?' },
        description: { text: 'You can change this at any time.' },
        buttons: { saveChoiceButton: { text: 'Save' } },
        purposes: [
          {
            id: 'orders',
            label: 'Your orders',
            description: 'When the courier leaves, and when something is missing.',
            customPreferences: createChannelOptions('orders'),
          },
          {
            id: 'offers',
            label: 'Offers',
            description: 'At most once a week.',
            customPreferences: createChannelOptions('offers'),
          },
        ],
        purposesMap: [
          { PurposeId: 'orders', Order: 1 },
          { PurposeId: 'offers', Order: 2 },
        ],
      },
    },
  },
};
