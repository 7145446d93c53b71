import { generateKeyPairSync } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';
import Database from 'libsql';

/**
 * The shop's database is a file, so that carts and orders survive a restart of the backend. Tests use ":memory:" to
 * start with an empty database.
 */
const databaseFile = process.env.SHOP_DATABASE || fileURLToPath(new URL('../.cache/shop.db', import.meta.url));

if (databaseFile !== ':memory:') mkdirSync(dirname(databaseFile), { recursive: true });

export const database = new Database(databaseFile);

// The table `heard` contains everything that the app has reported to outside services. The table `push` contains the
// push subscriptions of the phones. The table `kept` contains texts that the backend creates only once, such as its
// private keys.
database.exec(`
  create table if not exists cart (
    device text, product text, count integer not null, primary key (device, product)
  );
  create table if not exists checkout (
    phone text, device text, document text not null, primary key (phone, device)
  );
  create table if not exists orders (
    number integer primary key autoincrement, device text not null, document text not null
  );
  create table if not exists receipts (
    number integer primary key autoincrement, identifier text not null, document text not null
  );
  create table if not exists heard (
    number integer primary key autoincrement, id text not null unique, device text not null, document text not null
  );
  create table if not exists push (phone text primary key, address text not null);
  create table if not exists kept (name text primary key, content text not null);
`);

/** Returns a private key in PEM format. The first call creates the key. */
export function loadOrCreatePrivateKey(name: string): string {
  return loadText(name, () => {
    const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
    return privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();
  });
}

/**
 * Returns the text that is stored under a name, such as a key. The first call creates the text, which never changes
 * after that.
 */
export function loadText(name: string, create: () => string): string {
  const find = () =>
    database.prepare('select content from kept where name = ?').get(name) as { content: string } | undefined;
  if (!find()) database.prepare('insert or ignore into kept values (?, ?)').run(name, create());
  return find()?.content ?? '';
}
