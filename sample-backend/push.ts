import { generateVAPIDKeys, sendNotification, WebPushError } from 'web-push';
import { database, loadOrCreateText } from './database';
import { minutesUntilArrival, packingMinutes } from './delivery';
import { asSoonAsPossible } from './deliveryTimes';
import { translate } from './languages/translate';
import type { Order } from './orders';
import type { ShopRequest } from './shopRequest';

/** A push service may take so many milliseconds. */
const pushTimeoutMs = 10_000;
/** A phone that comes back later than so many seconds doesn't get the message any more. */
const pushLifetimeSeconds = 30 * 60;

const keys: { readonly publicKey: string; readonly privateKey: string } = JSON.parse(
  loadOrCreateText('push keys', () => JSON.stringify(generateVAPIDKeys())),
);

/** Phones take messages only from the owner of this key. */
export const pushKey = keys.publicKey;

/** Where the phone takes its messages, as its browser has told the app. */
export function storePushSubscription(phone: string, subscription: string): void {
  database
    .prepare('insert into push values (?, ?) on conflict (phone) do update set address = excluded.address')
    .run(phone, subscription);
}

const announced = new Set<number>();
/** Who has signed in last, by phone. */
export const lastAccountByPhone = new Map<string, string>();

/** Tells the phone when the courier leaves, if its owner wants to know. An order for later needs no such message. */
export function schedulePushWhenCourierLeaves(
  order: Order,
  { ownerId, phone, language }: Pick<ShopRequest, 'ownerId' | 'phone' | 'language'>,
) {
  // Shoppers press twice when the answer is slow.
  if (announced.has(order.number) || order.time !== asSoonAsPossible) return;
  announced.add(order.number);
  const leave = () => {
    // Somebody else has the phone now. What was ordered by nobody in particular belongs to whoever signs in.
    if (ownerId !== phone && ownerId !== lastAccountByPhone.get(phone)) return;
    const message = {
      t: 'Your order is on its way',
      a: `It arrives in about ${minutesUntilArrival(order)} minutes.`,
      uri: `/thanks?number=${order.number}`,
    };
    void sendPush(phone, translate(message, language));
  };
  setTimeout(leave, packingMinutes * 60_000).unref();
}

async function sendPush(phone: string, message: object): Promise<void> {
  const row = database.prepare('select address from push where phone = ?').get(phone);
  if (!row) return;
  const { address } = row as { address: string };
  try {
    await sendNotification(JSON.parse(address), JSON.stringify(message), {
      vapidDetails: { subject: 'mailto:help@zuvo.example', ...keys },
      timeout: pushTimeoutMs,
      TTL: pushLifetimeSeconds,
      // A phone in a pocket would show it when the courier is gone.
      urgency: 'high',
    });
  } catch (error) {
    const isGone = error instanceof WebPushError && [404, 410].includes(error.statusCode);
    if (isGone) database.prepare('delete from push where phone = ? and address = ?').run(phone, address);
    else console.error(`No push message could be sent: ${error}`);
  }
}
