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

/** Changes that follow each other within so many milliseconds go out together. */
const receiptIntervalMs = 180_000;

type Stores = Pick<Device, 'secrets' | 'store'>;

/** Keeps what the shopper has chosen, from where `sendUnsentReceipts` sends it: now, or when the network is back. */
export function queueChoices(device: Stores, identifier: string, changes: readonly Choice[]): Promise<void> {
  return withLock('consent', async () => {
    const waiting = await readUnsentChoices(device.secrets);
    await storeUnsentChoices(device, { ...waiting, [identifier]: mergeChoices(waiting[identifier] ?? [], changes) });
  });
}

/** Keeps that the shopper wants everything, or nothing, whatever they have chosen before. */
export function queueChoiceForAll(device: Stores, identifier: string, enabled: number): Promise<void> {
  return withLock('consent', async () => {
    const waiting = await readUnsentChoices(device.secrets);
    await storeUnsentChoices(device, { ...waiting, [identifier]: [{ ...allPurposes, enabled }] });
  });
}

/** Puts what there is to choose in the place of "everything" and "nothing". The service is asked only if it must be. */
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
 * Sends what waits, also for those who have signed out since. It fails when something has not arrived, which waits on.
 * The answer is in how many milliseconds to come back, when the shopper's last receipt went out only just now.
 */
export function sendUnsentReceipts(
  device: Stores,
  currentIdentifier: () => Promise<string | undefined>,
  config: ConsentConfig,
) {
  // Whoever chooses meanwhile doesn't wait for the service.
  return withLock('consent receipts', async () => {
    let rest = 0;
    const problems: unknown[] = [];
    const shopper = await currentIdentifier();
    for (const [identifier, choices] of Object.entries(await readUnsentChoices(device.secrets))) {
      const { at } = await readSentChoices(device.secrets, identifier);
      if (identifier === shopper) rest = Math.max(0, at + receiptIntervalMs - Date.now());
      if (identifier === shopper && rest > 0) continue;
      // A receipt that the service refuses keeps nobody else's back.
      await sendReceipt(identifier, choices, config)
        .then(() => markSent(device, identifier, choices, currentIdentifier))
        .catch((problem) => problems.push(problem));
    }
    if (problems.length > 0) throw problems[0];
    return rest;
  });
}

/** These have arrived. What was chosen since then waits on. */
function markSent(device: Stores, identifier: string, sent: readonly Choice[], who: () => Promise<string | undefined>) {
  const { secrets } = device;
  return withLock('consent', async () => {
    if (identifier === (await who())) {
      const { choices, at } = await readSentChoices(secrets, identifier);
      // That there is no decision yet was no news from the shopper, whose first one must not wait for it.
      const isDecided = sent.some(({ enabled }) => enabled !== -1);
      await storeSentChoices(secrets, identifier, mergeChoices(choices, sent), isDecided ? Date.now() : at);
    }
    const waiting = await readUnsentChoices(secrets);
    const left = (waiting[identifier] ?? []).filter((choice) => !sent.some((other) => deepEqual(choice, other)));
    await storeUnsentChoices(device, { ...waiting, [identifier]: left });
  });
}

/**
 * Brings together what the consent service and the phone know of a shopper. Where neither has a decision, the service
 * is told that there is none.
 */
export async function mergeWithService(
  device: Stores,
  identifier: string,
  allChoices: readonly Choice[],
  config: ConsentConfig,
): Promise<readonly Choice[]> {
  const { secrets } = device;
  // Before the service is asked: what goes out meanwhile, its answer doesn't tell.
  const own = await choicesOnPhone(secrets, identifier, allChoices);
  // What it has just been told, it takes a while to know.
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

/** What the phone alone knows of a shopper. */
export async function choicesOnPhone(secrets: SecretStore, identifier: string, allChoices: readonly Choice[]) {
  const { choices: saved, at } = await readSentChoices(secrets, identifier);
  const { [identifier]: waiting = [] } = await readUnsentChoices(secrets);
  return { choices: mergeChoices(mergeChoices(allChoices, saved), waiting), waiting, at };
}
