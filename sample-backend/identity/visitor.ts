import { jwtVerify } from 'jose';
import { maxCountPerProduct } from '../cart';
import { database } from '../database';
import { type Account, findAccount } from './accounts';
import { audience } from './client';
import { publicKey } from './keys';

/** Returns the account that an access token belongs to, or undefined if the token is invalid or has expired. */
export async function findAccountByAccessToken(accessToken: string): Promise<Account | undefined> {
  try {
    const { payload } = await jwtVerify(accessToken, publicKey, { audience });
    return findAccount(payload.sub ?? '');
  } catch {
    return undefined;
  }
}

/** Moves the cart, orders and delivery details of a phone to the account that has signed in on this phone. */
export const moveDataToAccount = database.transaction((phoneId: string, accountId: string) => {
  moveCart(phoneId, accountId);
  database.prepare('update orders set device = ? where device = ?').run(accountId, phoneId);
  moveDeliveryDetails(phoneId, accountId);
});

/** Adds the products in the phone's cart to those that are already in the account's cart. */
function moveCart(phoneId: string, accountId: string): void {
  database
    .prepare(
      `insert into cart select ?, product, count from cart where device = ? and count > 0
       on conflict (device, product) do update set count = min(?, cart.count + excluded.count)`,
    )
    .run(accountId, phoneId, maxCountPerProduct);
  database.prepare('delete from cart where device = ?').run(phoneId);
}

/** Moves the delivery details. If the account already has details with a street on this phone, they are kept. */
function moveDeliveryDetails(phoneId: string, accountId: string): void {
  database
    .prepare(
      `insert into checkout select phone, ?, document from checkout where device = ?
       on conflict (phone, device) do update set document = excluded.document where checkout.document ->> 'street' = ''`,
    )
    .run(accountId, phoneId);
  database.prepare('delete from checkout where device = ?').run(phoneId);
}
