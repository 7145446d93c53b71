import { randomBytes, randomUUID, scryptSync, timingSafeEqual } from 'node:crypto';
import { database } from '../database';

export interface Account {
  readonly id: string;
  readonly email: string;
  readonly givenName: string;
  readonly familyName: string;
  /** The only country in which the account can be used, or null if the account can be used everywhere. */
  readonly country: string | null;
}

database.exec(`
  create table if not exists account (
    id text primary key, email text unique not null, givenName text not null, familyName text not null,
    country text, password text not null
  );
`);

/** Accounts for trying out the sign-in. `npm start -- --help` lists them. */
const demoAccounts = [
  { email: 'alex@zuvo.example', password: 'delivery', givenName: 'Alex', familyName: 'Rivera', country: null },
  { email: 'carla@zuvo.example', password: 'delivery', givenName: 'Carla', familyName: 'Gómez', country: 'CO' },
];
for (const account of demoAccounts) if (!findAccountRow('email', account.email)) addAccount(account);

/** Returns undefined if there already is an account with this email address. */
export function addAccount(account: Omit<Account, 'id'> & { readonly password: string }): Account | undefined {
  if (findAccountRow('email', account.email)) return undefined;
  const { email, givenName, familyName, country, password } = account;
  const id = randomUUID();
  database
    .prepare('insert into account values (?, ?, ?, ?, ?, ?)')
    .run(id, email.toLowerCase(), givenName, familyName, country, hashPassword(password));
  return findAccount(id);
}

export function findAccount(id: string): Account | undefined {
  return findAccountRow('id', id);
}

export function findAccountByPassword(email: string, password: string): Account | undefined {
  const account = findAccountRow('email', email);
  return account && isPasswordCorrect(password, account.password) ? account : undefined;
}

function findAccountRow(column: 'id' | 'email', value: string): (Account & { readonly password: string }) | undefined {
  const row = database.prepare(`select * from account where ${column} = ?`).get(value.trim().toLowerCase());
  return row as (Account & { readonly password: string }) | undefined;
}

function hashPassword(password: string, salt = randomBytes(16).toString('hex')): string {
  return `${salt}:${scryptSync(password, salt, 32).toString('hex')}`;
}

function isPasswordCorrect(password: string, stored: string): boolean {
  const [salt = ''] = stored.split(':');
  return timingSafeEqual(Buffer.from(hashPassword(password, salt)), Buffer.from(stored));
}
