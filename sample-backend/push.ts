import { generateVAPIDKeys, sendNotification, WebPushError } from 'web-push';
import { database, loadText } from './database';
import { minutesUntilArrival, packingMinutes } from './delivery';
import { asSoonAsPossible } from './deliveryTimes';
import { translate } from './languages/translate';
import type { Order } from './orders';
import type { ShopRequest } from './shopRequest';

/** How long a request to the push service may take. */
const pushTimeoutMs = 10_000;
/** How long the push service tries to deliver a message. After half an hour, the order has arrived. */
const pushLifetimeSeconds = 30 * 60;

const keys: { readonly publicKey: string; readonly privateKey: string } = JSON.parse(
  loadText('push keys', () => JSON.stringify(generateVAPIDKeys())),
);

/**
 * The public key of the shop. The push service only accepts messages that were signed with the matching private key.
 */
export const pushKey = keys.publicKey;

/** Stores the push subscription that the phone's browser has created: a URL and keys as JSON. */
export function storePushSubscription(phoneId: string, subscription: string): void {
  database
    .prepare('insert into push values (?, ?) on conflict (phone) do update set address = excluded.address')
    .run(phoneId, subscription);
}

const ordersWithPush = new Set<number>();
/** Maps the ID of each phone to the ID of the account that was last signed in on this phone. */
export const lastAccountByPhone = new Map<string, string>();

/** Sends a push message when the courier leaves. Orders for a later delivery time get no message. */
export function schedulePush(
  order: Order,
  { ownerId, phoneId, language }: Pick<ShopRequest, 'ownerId' | 'phoneId' | 'language'>,
) {
  // An order can arrive twice, for example when the shopper taps again because the response is slow. It gets only one
  // message.
  if (ordersWithPush.has(order.number) || order.time !== asSoonAsPossible) return;
  ordersWithPush.add(order.number);
  const notifyShopper = () => {
    // If somebody else has signed in on this phone since the order, the message isn't sent, because it is only for the
    // shopper who has ordered. Orders without an account belong to the phone, so their messages are always sent.
    const belongsToPhone = ownerId === phoneId;
    if (!belongsToPhone && lastAccountByPhone.get(phoneId) !== ownerId) return;
    const message = {
      t: 'Your order is on its way',
      a: `It arrives in about ${minutesUntilArrival(order)} minutes.`,
      uri: `/thanks?number=${order.number}`,
    };
    void sendPush(phoneId, translate(message, language));
  };
  setTimeout(notifyShopper, packingMinutes * 60_000).unref();
}

async function sendPush(phoneId: string, message: object): Promise<void> {
  const row = database.prepare('select address from push where phone = ?').get(phoneId);
  if (!row) return;
  const { address } = row as { address: string };
  try {
    await sendNotification(JSON.parse(address), JSON.stringify(message), {
      vapidDetails: { subject: 'mailto:help@zuvo.example', ...keys },
      timeout: pushTimeoutMs,
      TTL: pushLifetimeSeconds,
      // With a lower urgency, a phone that isn't in use would show the message too late.
      urgency: 'high',
    });
  } catch (error) {
    const isGone = error instanceof WebPushError && [404, 410].includes(error.statusCode);
    if (isGone) database.prepare('delete from push where phone = ? and address = ?').run(phoneId, address);
    else console.error(`No push message could be sent: ${error}`);
  }
}
