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

/**
 * Moves the cart, orders and delivery details of a phone to the account that has signed in on this phone. If the
 * account already has a cart, the products of both carts are added up. Delivery details of the account are only
 * replaced if they contain no street.
 */
export const moveDataToAccount = database.transaction((device: string, account: string) => {
  database
    .prepare(
      `insert into cart select ?, product, count from cart where device = ? and count > 0
       on conflict (device, product) do update set count = min(?, cart.count + excluded.count)`,
    )
    .run(account, device, maxCountPerProduct);
  database.prepare('delete from cart where device = ?').run(device);
  database.prepare('update orders set device = ? where device = ?').run(account, device);
  database
    .prepare(
      `insert into checkout select phone, ?, document from checkout where device = ?
       on conflict (phone, device) do update set document = excluded.document where checkout.document ->> 'street' = ''`,
    )
    .run(account, device);
  database.prepare('delete from checkout where device = ?').run(device);
});
