import type { Device } from '../../platform/device';
import { accountKey, sessionKey, shopperKey } from '../../platform/settings';
import { withLock } from '../../platform/withLock';
import { fieldCodec, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { deepEqual } from '../../records/values';
import { expiresAtSeconds, issuedAtSeconds, readClaims } from './claims';

/** What log lines and other text forms show of it is that it is there. */
const secret = fieldCodec<string>({ ...text, format: (value) => (value ? '•••' : '') });

/** Somebody is signed in when all of its texts are there. */
export const TokenRecord = record('TokenRecord', {
  token: secret(''),
  tokenType: secret(''),
  refreshToken: secret(''),
  /** The journey that these tokens come from. They are renewed there, too. */
  tokenJourney: text(''),
  tokenId: secret(''),
});
export type TokenRecord = RecordOf<typeof TokenRecord>;

/** Where each text lies. */
const storedKeys = {
  token: 'token',
  tokenType: 'token_type',
  refreshToken: 'refresh_token',
  tokenJourney: 'token_journey',
  tokenId: 'token_id',
} as const;
const fields = Object.entries(storedKeys) as [keyof TokenRecord, string][];
const keys = Object.values(storedKeys);
/** Earlier versions of the app also kept the tokens before these. They go when the shopper signs out. */
const allKeys = keys.flatMap((key) => [key, `old_${key}`]);
/** The setting that says by how many seconds the phone's clock is ahead of the authorization server's. */
const clockKey = 'clock_ahead';

export function isComplete(tokens: TokenRecord | undefined): tokens is TokenRecord {
  return tokens !== undefined && fields.every(([field]) => tokens[field]);
}

/** Whether they are those of whoever is signed in by now, maybe in another tab. */
export function belongToShopper({ token }: TokenRecord, { store }: Device): boolean {
  return store.read(sessionKey) !== undefined && store.read(shopperKey) === readClaims(token).sub;
}

export async function readTokens(device: Device): Promise<TokenRecord | undefined> {
  await moveFromSettings(device);
  const texts = await device.secrets.read(keys);
  const tokens = TokenRecord.read(Object.fromEntries(fields.map(([field, key]) => [field, texts[key]])));
  return isComplete(tokens) ? tokens : undefined;
}

/** Tokens that were renewed come in the place of the old ones only; false when those are gone. */
export function saveTokens(device: Device, tokens: TokenRecord, replacedTokens?: TokenRecord): Promise<boolean> {
  return withLock('tokens', async () => {
    const stored = await readTokens(device);
    if (replacedTokens && !deepEqual(stored, replacedTokens)) return false;
    if (!deepEqual(stored, tokens)) {
      await device.secrets.write(Object.fromEntries(fields.map(([field, key]) => [key, tokens[field]])));
      // They were made a moment ago.
      const ahead = Math.round(Date.now() / 1000 - issuedAtSeconds(tokens.token));
      device.store.write(clockKey, Number.isFinite(ahead) ? String(ahead) : undefined);
    }
    device.store.write(sessionKey, 'false');
    const {
      sub,
      accountIds: [account],
    } = readClaims(tokens.token);
    device.store.write(shopperKey, sub);
    if (account !== undefined) device.store.write(accountKey, account);
    return true;
  });
}

/** Makes sure that they are gone: a browser may fail to delete something once. */
export function deleteTokens({ secrets, store }: Device): Promise<void> {
  return withLock('tokens', async () => {
    // Tokens that were just being renewed may have come after the rest was cleared.
    for (const key of [sessionKey, shopperKey, accountKey]) store.remove(key);
    for (let tries = 0; tries < 3; tries++) {
      await secrets.remove(allKeys).catch(() => {});
      const left = await secrets.read(allKeys).catch(() => ({ token: 'perhaps' }));
      if (Object.values(left).every((found) => found === undefined)) return;
    }
    throw new Error('The tokens can’t be deleted.');
  });
}

/** Earlier versions of the app kept the tokens among the settings, where everybody can read them. */
async function moveFromSettings({ store, secrets }: Device): Promise<void> {
  const found = allKeys.flatMap((key) => {
    const value = store.read(key);
    return value === undefined ? [] : [[key, value] as const];
  });
  if (found.length === 0) return;
  const known = await secrets.read(found.map(([key]) => key));
  await secrets.write(Object.fromEntries(found.filter(([key]) => known[key] === undefined)));
  for (const [key] of found) store.remove(key);
  if (store.read(sessionKey) === undefined) store.write(sessionKey, 'false');
}

/** After so many seconds a token that has expired is no longer sent. */
const graceSeconds = 120;
/** After so many seconds nobody can be signed in again without a password. */
const refreshWindowSeconds = 45 * 24 * 60 * 60;

/**
 * Whether it must be renewed before it is sent. One that can't be read must be, too, and so must one from the future: the
 * phone's clock has been changed since it came.
 */
export function isExpired({ token }: TokenRecord, device: Device): boolean {
  return (
    serverTimeSeconds(device) - expiresAtSeconds(token) > graceSeconds ||
    issuedAtSeconds(token) - serverTimeSeconds(device) > graceSeconds
  );
}

/** More than half of its time is over. */
export function isAging({ token }: TokenRecord, device: Device): boolean {
  return serverTimeSeconds(device) > (issuedAtSeconds(token) + expiresAtSeconds(token)) / 2;
}

export function isPastRefreshWindow({ token }: TokenRecord, device: Device): boolean {
  return serverTimeSeconds(device) - expiresAtSeconds(token) > refreshWindowSeconds;
}

/** In seconds since 1970, as the authorization server counts them: the clocks of many phones are wrong by hours. */
function serverTimeSeconds({ store }: Device): number {
  return Date.now() / 1000 - Number(store.read(clockKey) ?? 0);
}
