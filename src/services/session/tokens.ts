import type { Device } from '../../platform/device';
import { accountKey, sessionKey, shopperKey } from '../../platform/settings';
import { withLock } from '../../platform/withLock';
import { text, withFieldFactory } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { deepEqual } from '../../records/values';
import { expiresAtSeconds, issuedAtSeconds, readClaims } from './claims';

/** A text that appears in logs only as "•••". */
const secret = withFieldFactory<string>({ ...text, format: (value) => (value ? '•••' : '') });

/** The tokens of a session. The shopper is signed in if none of them is missing. */
export const TokenRecord = record('TokenRecord', {
  token: secret(''),
  tokenType: secret(''),
  refreshToken: secret(''),
  /**
   * The journey (the sign-in flow) that has issued these tokens. Tokens can only be renewed through the same journey.
   */
  tokenJourney: text(''),
  tokenId: secret(''),
});
export type TokenRecord = RecordOf<typeof TokenRecord>;

/** The keys under which the tokens are stored. */
const storedKeys = {
  token: 'token',
  tokenType: 'token_type',
  refreshToken: 'refresh_token',
  tokenJourney: 'token_journey',
  tokenId: 'token_id',
} as const;
const fields = Object.entries(storedKeys) as [keyof TokenRecord, string][];
const keys = Object.values(storedKeys);
/** Earlier versions of the app also stored the previous tokens, as "old_…". A sign-out deletes them, too. */
const allKeys = keys.flatMap((key) => [key, `old_${key}`]);
/**
 * The value of the setting `sessionKey` while somebody is signed in. The value "true" would mean that the tokens must
 * be renewed at the next opportunity.
 */
const signedInWithFreshTokens = 'false';
/**
 * The storage key for the clock difference: the number of seconds that the phone's clock is ahead of the authorization
 * server's.
 */
const clockKey = 'clock_ahead';

export function isComplete(tokens: TokenRecord | undefined): tokens is TokenRecord {
  return tokens !== undefined && fields.every(([field]) => tokens[field]);
}

/**
 * Whether the tokens belong to the shopper who is signed in now. Another shopper may have signed in since, in another
 * tab.
 */
export function belongToCurrentShopper({ token }: TokenRecord, { store }: Device): boolean {
  return store.read(sessionKey) !== undefined && store.read(shopperKey) === readClaims(token).sub;
}

/** Returns the tokens of the session, or undefined if one of them is missing. */
export async function migrateAndReadTokens(device: Device): Promise<TokenRecord | undefined> {
  await migrateTokens(device);
  const texts = await device.secrets.read(keys);
  const tokens = TokenRecord.read(Object.fromEntries(fields.map(([field, key]) => [field, texts[key]])));
  return isComplete(tokens) ? tokens : undefined;
}

/** Stores the tokens of a session, and who is signed in. Does nothing if these tokens are already stored. */
export function saveTokensAndShopperId(device: Device, tokens: TokenRecord): Promise<void> {
  return withLock('tokens', async () => {
    if (!deepEqual(await migrateAndReadTokens(device), tokens)) await writeSession(device, tokens);
  });
}

/** Stores renewed tokens. If `oldTokens` aren't stored any more, stores nothing and resolves to false. */
export function replaceTokens(device: Device, oldTokens: TokenRecord, newTokens: TokenRecord): Promise<boolean> {
  return withLock('tokens', async () => {
    if (!deepEqual(await migrateAndReadTokens(device), oldTokens)) return false;
    await writeSession(device, newTokens);
    return true;
  });
}

async function writeSession(device: Device, tokens: TokenRecord): Promise<void> {
  await device.secrets.write(Object.fromEntries(fields.map(([field, key]) => [key, tokens[field]])));
  storeClockDifference(device, tokens);
  storeShopper(device, tokens);
}

function storeClockDifference({ store }: Device, { token }: TokenRecord): void {
  // The token was issued just now, so its time shows how wrong the phone's clock is.
  const secondsAhead = Math.round(Date.now() / 1000 - issuedAtSeconds(token));
  store.write(clockKey, Number.isFinite(secondsAhead) ? String(secondsAhead) : undefined);
}

function storeShopper({ store }: Device, { token }: TokenRecord): void {
  const { sub, accountIds } = readClaims(token);
  const [account] = accountIds;
  store.write(sessionKey, signedInWithFreshTokens);
  store.write(shopperKey, sub);
  if (account !== undefined) store.write(accountKey, account);
}

/** Deletes the tokens, and checks that they are gone, because browsers can fail to delete something. */
export function deleteTokens({ secrets, store }: Device): Promise<void> {
  return withLock('tokens', async () => {
    // If the tokens were renewed during the sign-out, the renewal may have stored these settings again, so they are
    // removed once more.
    for (const key of [sessionKey, shopperKey, accountKey]) store.remove(key);
    for (let attempt = 0; attempt < 3; attempt++) {
      // Errors are ignored here, because the next line checks whether the tokens are really gone.
      await secrets.remove(allKeys).catch(() => {});
      const remaining = await secrets.read(allKeys).catch(() => ({ token: 'unknown' }));
      if (Object.values(remaining).every((value) => value === undefined)) return;
    }
    throw new Error('The tokens can’t be deleted.');
  });
}

/**
 * Moves tokens from the settings, where earlier versions of the app stored them, to the encrypted secrets. So shoppers
 * stay signed in after an update of the app.
 */
async function migrateTokens({ store, secrets }: Device): Promise<void> {
  const inSettings = allKeys.flatMap((key) => {
    const value = store.read(key);
    return value === undefined ? [] : [[key, value] as const];
  });
  if (inSettings.length === 0) return;
  const inSecrets = await secrets.read(inSettings.map(([key]) => key));
  // Tokens that are already among the secrets are newer, so they stay.
  const missing = inSettings.filter(([key]) => inSecrets[key] === undefined);
  await secrets.write(Object.fromEntries(missing));
  for (const [key] of inSettings) store.remove(key);
  if (store.read(sessionKey) === undefined) store.write(sessionKey, signedInWithFreshTokens);
}

/** How long a token is still sent after it has expired. */
const graceSeconds = 120;
/** After this time, a token can't be renewed any more, and the shopper has to sign in again. */
const refreshWindowSeconds = 45 * 24 * 60 * 60;

/**
 * Whether the token must be renewed before it is sent, because it has expired, can't be read, or was issued in the
 * future. A token from the future means that the phone's clock was changed.
 */
export function needsRenewalBeforeUse({ token }: TokenRecord, device: Device): boolean {
  return (
    serverTimeSeconds(device) - expiresAtSeconds(token) > graceSeconds ||
    issuedAtSeconds(token) - serverTimeSeconds(device) > graceSeconds
  );
}

/** Whether more than half of the token's lifetime is over. */
export function isPastHalfOfLifetime({ token }: TokenRecord, device: Device): boolean {
  return serverTimeSeconds(device) > (issuedAtSeconds(token) + expiresAtSeconds(token)) / 2;
}

export function isPastRefreshWindow({ token }: TokenRecord, device: Device): boolean {
  return serverTimeSeconds(device) - expiresAtSeconds(token) > refreshWindowSeconds;
}

/** Returns the time of the authorization server in seconds since 1970. The clocks of many phones are wrong by hours. */
function serverTimeSeconds({ store }: Device): number {
  return Date.now() / 1000 - Number(store.read(clockKey) ?? 0);
}
