import type { Device } from '../../platform/device';
import type { SecretStore } from '../../platform/secretStore';
import { withLock } from '../../platform/withLock';
import { deepEqual } from '../../records/values';
import {
  allPurposes,
  type Choice,
  isForSameOption,
  mergeChoices,
  readSentChoices,
  readUnsentChoices,
  storeSentChoices,
  storeUnsentChoices,
} from './choices';
import { type ConsentConfig, fetchPreferences, sendReceipt } from './consentService';

/** The minimum time between two receipts of a shopper. Changes within this time are sent together. */
const receiptIntervalMs = 180_000;

type Stores = Pick<Device, 'secrets' | 'store'>;

/** Stores a shopper's changes until `sendUnsentReceipts` has sent them. */
export function queueChoices(device: Stores, identifier: string, changes: readonly Choice[]): Promise<void> {
  return withLock('consent', async () => {
    const unsent = await readUnsentChoices(device.secrets);
    await storeUnsentChoices(device, { ...unsent, [identifier]: mergeChoices(unsent[identifier] ?? [], changes) });
  });
}

/**
 * Stores a single choice for all purposes: the shopper allows everything, or forbids everything. It replaces their
 * unsent choices.
 */
export function queueChoiceForAll(device: Stores, identifier: string, enabled: number): Promise<void> {
  return withLock('consent', async () => {
    const unsent = await readUnsentChoices(device.secrets);
    await storeUnsentChoices(device, { ...unsent, [identifier]: [{ ...allPurposes, enabled }] });
  });
}

/**
 * Replaces a stored "allow everything" or "forbid everything" with one choice for each option. The list of options is
 * only loaded if it is needed.
 */
export async function expandUnsentChoicesForAllPurposes(
  device: Stores,
  loadAllChoices: () => Promise<readonly Choice[]>,
): Promise<void> {
  const isForAll = ([first]: readonly Choice[]) => first !== undefined && isForSameOption(first, allPurposes);
  if (!Object.values(await readUnsentChoices(device.secrets)).some(isForAll)) return;
  const all = await loadAllChoices();
  return withLock('consent', async () => {
    const expanded = Object.entries(await readUnsentChoices(device.secrets)).map(([identifier, choices]) => {
      if (!isForAll(choices)) return [identifier, choices];
      const [{ enabled } = allPurposes, ...laterChoices] = choices;
      const singleChoices = all.map((choice) => ({ ...choice, enabled }));
      return [identifier, mergeChoices(singleChoices, laterChoices)];
    });
    await storeUnsentChoices(device, Object.fromEntries(expanded));
  });
}

/**
 * Sends all unsent choices, also those of shoppers who have signed out since. Rejects if a receipt can't be sent; its
 * choices stay stored. If the current shopper has sent a receipt only recently, their choices have to wait, and
 * `retryAfterMs` says for how long. Otherwise it is 0.
 */
export function sendUnsentReceipts(
  device: Stores,
  currentIdentifier: () => Promise<string | undefined>,
  config: ConsentConfig,
): Promise<{ readonly retryAfterMs: number }> {
  // This lock is not the one for the stored choices, so that shoppers can choose while receipts are sent.
  return withLock('consent receipts', async () => {
    let retryAfterMs = 0;
    const errors: unknown[] = [];
    const currentShopper = await currentIdentifier();
    for (const [identifier, choices] of Object.entries(await readUnsentChoices(device.secrets))) {
      if (identifier === currentShopper) {
        const { at } = await readSentChoices(device.secrets, identifier);
        retryAfterMs = Math.max(0, at + receiptIntervalMs - Date.now());
        if (retryAfterMs > 0) continue;
      }
      // If the service refuses a receipt, the others are still sent.
      await sendReceipt(identifier, choices, config)
        .then(() => markSent(device, identifier, choices, currentIdentifier))
        .catch((error) => errors.push(error));
    }
    if (errors.length > 0) throw errors[0];
    return { retryAfterMs };
  });
}

/** Deletes the sent choices from the unsent ones. Choices that the shopper has made in the meantime stay. */
function markSent(
  device: Stores,
  identifier: string,
  sent: readonly Choice[],
  currentIdentifier: () => Promise<string | undefined>,
): Promise<void> {
  const { secrets } = device;
  return withLock('consent', async () => {
    if (identifier === (await currentIdentifier())) {
      const { choices, at } = await readSentChoices(secrets, identifier);
      // The app itself sends receipts without any decision. They must not start the waiting time between two receipts,
      // which would delay the shopper's first real choice.
      const hasDecision = sent.some(({ enabled }) => enabled !== -1);
      await storeSentChoices(secrets, identifier, mergeChoices(choices, sent), hasDecision ? Date.now() : at);
    }
    const unsent = await readUnsentChoices(secrets);
    const newer = (unsent[identifier] ?? []).filter((choice) => !sent.some((other) => deepEqual(choice, other)));
    await storeUnsentChoices(device, { ...unsent, [identifier]: newer });
  });
}

/**
 * Merges the choices that the consent service and the phone know. If neither knows a choice for an option, the service
 * is told that there is none.
 */
export async function syncChoicesWithService(
  device: Stores,
  identifier: string,
  allChoices: readonly Choice[],
  config: ConsentConfig,
): Promise<readonly Choice[]> {
  const { secrets } = device;
  // This is read before the request, because the response won't contain choices that are sent in the meantime.
  const onPhone = await mergeAllSentAndUnsentChoices(secrets, identifier, allChoices);
  // The service needs some time until its responses contain what was sent.
  if (Date.now() - onPhone.at < receiptIntervalMs) return onPhone.choices;

  const merged = await fetchPreferences(identifier, onPhone.choices, config);
  const isDecidedOnPhone = (choice: Choice) =>
    onPhone.choices.some((other) => other.enabled !== -1 && isForSameOption(other, choice));
  const undecided = merged.filter((choice) => choice.enabled === -1 && !isDecidedOnPhone(choice));
  if (undecided.length > 0) await queueChoices(device, identifier, undecided);
  const { at } = await readSentChoices(secrets, identifier);
  await storeSentChoices(secrets, identifier, merged, at);
  return mergeChoices(mergeChoices(allChoices, merged), onPhone.unsent);
}

/** Returns the choices that the phone knows, without asking the consent service. */
export async function mergeAllSentAndUnsentChoices(
  secrets: SecretStore,
  identifier: string,
  allChoices: readonly Choice[],
) {
  const { choices: sent, at } = await readSentChoices(secrets, identifier);
  const { [identifier]: unsent = [] } = await readUnsentChoices(secrets);
  return { choices: mergeChoices(mergeChoices(allChoices, sent), unsent), unsent, at };
}
