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
    const waiting = await readUnsentChoices(device.secrets);
    await storeUnsentChoices(device, { ...waiting, [identifier]: mergeChoices(waiting[identifier] ?? [], changes) });
  });
}

/** Stores that the shopper allows or forbids everything. This replaces their unsent choices. */
export function queueChoiceForAll(device: Stores, identifier: string, enabled: number): Promise<void> {
  return withLock('consent', async () => {
    const waiting = await readUnsentChoices(device.secrets);
    await storeUnsentChoices(device, { ...waiting, [identifier]: [{ ...allPurposes, enabled }] });
  });
}

/**
 * Replaces a stored "allow everything" or "forbid everything" by single choices. The list of choices is only loaded if
 * it is needed.
 */
export async function expandChoicesForAll(
  device: Stores,
  loadAllChoices: () => Promise<readonly Choice[]>,
): Promise<void> {
  const isWhole = ([first]: readonly Choice[]) => first !== undefined && isForSameOption(first, allPurposes);
  if (!Object.values(await readUnsentChoices(device.secrets)).some(isWhole)) return;
  const all = await loadAllChoices();
  return withLock('consent', async () => {
    const spelled = Object.entries(await readUnsentChoices(device.secrets)).map(([identifier, choices]) => {
      const [{ enabled } = allPurposes, ...later] = choices;
      const chosen = all.map((choice) => ({ ...choice, enabled }));
      return [identifier, isWhole(choices) ? mergeChoices(chosen, later) : choices];
    });
    await storeUnsentChoices(device, Object.fromEntries(spelled));
  });
}

/**
 * Sends all unsent choices, also those of shoppers who have signed out since. Rejects if a receipt can't be sent; its
 * choices stay stored. If the current shopper has sent a receipt only recently, the result says after how many
 * milliseconds to try again.
 */
export function sendUnsentReceipts(
  device: Stores,
  currentIdentifier: () => Promise<string | undefined>,
  config: ConsentConfig,
) {
  // This lock is not the one for the stored choices, so that shoppers can choose while receipts are sent.
  return withLock('consent receipts', async () => {
    let rest = 0;
    const problems: unknown[] = [];
    const shopper = await currentIdentifier();
    for (const [identifier, choices] of Object.entries(await readUnsentChoices(device.secrets))) {
      const { at } = await readSentChoices(device.secrets, identifier);
      if (identifier === shopper) rest = Math.max(0, at + receiptIntervalMs - Date.now());
      if (identifier === shopper && rest > 0) continue;
      // If the service refuses a receipt, the others are still sent.
      await sendReceipt(identifier, choices, config)
        .then(() => markSent(device, identifier, choices, currentIdentifier))
        .catch((problem) => problems.push(problem));
    }
    if (problems.length > 0) throw problems[0];
    return rest;
  });
}

/** Removes the choices that were sent from the unsent ones. Choices that the shopper has made in the meantime stay. */
function markSent(device: Stores, identifier: string, sent: readonly Choice[], who: () => Promise<string | undefined>) {
  const { secrets } = device;
  return withLock('consent', async () => {
    if (identifier === (await who())) {
      const { choices, at } = await readSentChoices(secrets, identifier);
      // A receipt without any decision doesn't come from the shopper. Their first real choice must not be delayed by
      // it.
      const isDecided = sent.some(({ enabled }) => enabled !== -1);
      await storeSentChoices(secrets, identifier, mergeChoices(choices, sent), isDecided ? Date.now() : at);
    }
    const waiting = await readUnsentChoices(secrets);
    const left = (waiting[identifier] ?? []).filter((choice) => !sent.some((other) => deepEqual(choice, other)));
    await storeUnsentChoices(device, { ...waiting, [identifier]: left });
  });
}

/**
 * Merges the choices that the consent service and the phone know. If neither knows a choice for an option, the service
 * is told that there is none.
 */
export async function mergeWithService(
  device: Stores,
  identifier: string,
  allChoices: readonly Choice[],
  config: ConsentConfig,
): Promise<readonly Choice[]> {
  const { secrets } = device;
  // This is read before the request, because the response won't contain choices that are sent in the meantime.
  const own = await choicesOnPhone(secrets, identifier, allChoices);
  // The service needs some time until its responses contain what was sent.
  if (Date.now() - own.at < receiptIntervalMs) return own.choices;
  const merged = await fetchPreferences(identifier, own.choices, config);
  const isDecided = (choice: Choice) =>
    own.choices.some((mine) => mine.enabled !== -1 && isForSameOption(mine, choice));
  const open = merged.filter((choice) => choice.enabled === -1 && !isDecided(choice));
  if (open.length > 0) await queueChoices(device, identifier, open);
  const { at } = await readSentChoices(secrets, identifier);
  await storeSentChoices(secrets, identifier, merged, at);
  return mergeChoices(mergeChoices(allChoices, merged), own.waiting);
}

/** Returns the choices that the phone knows, without asking the consent service. */
export async function choicesOnPhone(secrets: SecretStore, identifier: string, allChoices: readonly Choice[]) {
  const { choices: saved, at } = await readSentChoices(secrets, identifier);
  const { [identifier]: waiting = [] } = await readUnsentChoices(secrets);
  return { choices: mergeChoices(mergeChoices(allChoices, saved), waiting), waiting, at };
}
