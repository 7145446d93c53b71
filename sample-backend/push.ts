import { generateVAPIDKeys, sendNotification, WebPushError } from 'web-push';
import type { Call } from './call';
import { database, kept } from './database';
import { minutesLeft, packing } from './delivery';
import { soon } from './deliveryTimes';
import { translate } from './languages/translate';
import type { Order } from './orders';

/** A push service may take so many milliseconds. */
const patience = 10_000;
/** A phone that comes back later than so many seconds doesn't get the message any more. */
const usefulFor = 30 * 60;

const keys: { readonly publicKey: string; readonly privateKey: string } = JSON.parse(
  kept('push keys', () => JSON.stringify(generateVAPIDKeys())),
);

/** Phones take messages only from the owner of this key. */
export const pushKey = keys.publicKey;

/** Where the phone takes its messages, as its browser has told the app. */
export function keepPushAddress(phone: string, address: string): void {
  database
    .prepare('insert into push values (?, ?) on conflict (phone) do update set address = excluded.address')
    .run(phone, address);
}

const announced = new Set<number>();
/** Who has signed in last, by phone. */
export const lastAccounts = new Map<string, string>();

/** Tells the phone when the courier leaves, if its owner wants to know. An order for later needs no such message. */
export function announce(order: Order, { device, phone, language }: Pick<Call, 'device' | 'phone' | 'language'>) {
  // Shoppers press twice when the answer is slow.
  if (announced.has(order.number) || order.time !== soon) return;
  announced.add(order.number);
  const leave = () => {
    // Somebody else has the phone now. What was ordered by nobody in particular belongs to whoever signs in.
    if (device !== phone && device !== lastAccounts.get(phone)) return;
    const message = {
      t: 'Your order is on its way',
      a: `It arrives in about ${minutesLeft(order)} minutes.`,
      uri: `/thanks?number=${order.number}`,
    };
    void sendPush(phone, translate(message, language));
  };
  setTimeout(leave, packing * 60_000).unref();
}

async function sendPush(phone: string, message: object): Promise<void> {
  const row = database.prepare('select address from push where phone = ?').get(phone);
  if (!row) return;
  const { address } = row as { address: string };
  try {
    await sendNotification(JSON.parse(address), JSON.stringify(message), {
      vapidDetails: { subject: 'mailto:help@zuvo.example', ...keys },
      timeout: patience,
      TTL: usefulFor,
      // A phone in a pocket would show it when the courier is gone.
      urgency: 'high',
    });
  } catch (error) {
    const isGone = error instanceof WebPushError && [404, 410].includes(error.statusCode);
    if (isGone) database.prepare('delete from push where phone = ? and address = ?').run(phone, address);
    else console.error(`No push message could be sent: ${error}`);
  }
}
