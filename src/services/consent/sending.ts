import type { Device } from '../../platform/device';
import type { SecretStore } from '../../platform/secretStore';
import { withLock } from '../../platform/withLock';
import { deepEqual } from '../../records/values';
import {
  type Choice,
  isSame,
  keepWaiting,
  saveChoices,
  savedChoices,
  waitingChoices,
  whole,
  withChanges,
} from './choices';
import { type ConsentConfig, preferences, sendReceipt } from './consentService';

/** Changes that follow each other within so many milliseconds go out together. */
const pause = 180_000;

type Stores = Pick<Device, 'secrets' | 'store'>;

/** Keeps what the shopper has chosen, from where `sendWaiting` sends it: now, or when the network is back. */
export function choose(device: Stores, identifier: string, changes: readonly Choice[]): Promise<void> {
  return withLock('consent', async () => {
    const waiting = await waitingChoices(device.secrets);
    await keepWaiting(device, { ...waiting, [identifier]: withChanges(waiting[identifier] ?? [], changes) });
  });
}

/** Keeps that the shopper wants everything, or nothing, whatever they have chosen before. */
export function chooseWhole(device: Stores, identifier: string, enabled: number): Promise<void> {
  return withLock('consent', async () => {
    const waiting = await waitingChoices(device.secrets);
    await keepWaiting(device, { ...waiting, [identifier]: [{ ...whole, enabled }] });
  });
}

/** Puts what there is to choose in the place of "everything" and "nothing". The service is asked only if it must be. */
export async function spellOut(device: Stores, known: () => Promise<readonly Choice[]>): Promise<void> {
  const isWhole = ([first]: readonly Choice[]) => first !== undefined && isSame(first, whole);
  if (!Object.values(await waitingChoices(device.secrets)).some(isWhole)) return;
  const all = await known();
  return withLock('consent', async () => {
    const spelled = Object.entries(await waitingChoices(device.secrets)).map(([identifier, choices]) => {
      const [{ enabled } = whole, ...later] = choices;
      const chosen = all.map((choice) => ({ ...choice, enabled }));
      return [identifier, isWhole(choices) ? withChanges(chosen, later) : choices];
    });
    await keepWaiting(device, Object.fromEntries(spelled));
  });
}

/**
 * Sends what waits, also for those who have signed out since. It fails when something has not arrived, which waits on.
 * The answer is in how many milliseconds to come back, when the shopper's last receipt went out only just now.
 */
export function sendWaiting(device: Stores, who: () => Promise<string | undefined>, config: ConsentConfig) {
  // Whoever chooses meanwhile doesn't wait for the service.
  return withLock('consent receipts', async () => {
    let rest = 0;
    const problems: unknown[] = [];
    const shopper = await who();
    for (const [identifier, choices] of Object.entries(await waitingChoices(device.secrets))) {
      const { at } = await savedChoices(device.secrets, identifier);
      if (identifier === shopper) rest = Math.max(0, at + pause - Date.now());
      if (identifier === shopper && rest > 0) continue;
      // A receipt that the service refuses keeps nobody else's back.
      await sendReceipt(identifier, choices, config)
        .then(() => markSent(device, identifier, choices, who))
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
      const { choices, at } = await savedChoices(secrets, identifier);
      // That there is no decision yet was no news from the shopper, whose first one must not wait for it.
      const isDecided = sent.some(({ enabled }) => enabled !== -1);
      await saveChoices(secrets, identifier, withChanges(choices, sent), isDecided ? Date.now() : at);
    }
    const waiting = await waitingChoices(secrets);
    const left = (waiting[identifier] ?? []).filter((choice) => !sent.some((other) => deepEqual(choice, other)));
    await keepWaiting(device, { ...waiting, [identifier]: left });
  });
}

/**
 * Brings together what the consent service and the phone know of a shopper. Where neither has a decision, the service
 * is told that there is none.
 */
export async function synchronise(
  device: Stores,
  identifier: string,
  known: readonly Choice[],
  config: ConsentConfig,
): Promise<readonly Choice[]> {
  const { secrets } = device;
  // Before the service is asked: what goes out meanwhile, its answer doesn't tell.
  const own = await ownChoices(secrets, identifier, known);
  // What it has just been told, it takes a while to know.
  if (Date.now() - own.at < pause) return own.choices;
  const merged = await preferences(identifier, own.choices, config);
  const isDecided = (choice: Choice) => own.choices.some((mine) => mine.enabled !== -1 && isSame(mine, choice));
  const open = merged.filter((choice) => choice.enabled === -1 && !isDecided(choice));
  if (open.length > 0) await choose(device, identifier, open);
  const { at } = await savedChoices(secrets, identifier);
  await saveChoices(secrets, identifier, merged, at);
  return withChanges(withChanges(known, merged), own.waiting);
}

/** What the phone alone knows of a shopper. */
export async function ownChoices(secrets: SecretStore, identifier: string, known: readonly Choice[]) {
  const { choices: saved, at } = await savedChoices(secrets, identifier);
  const { [identifier]: waiting = [] } = await waitingChoices(secrets);
  return { choices: withChanges(withChanges(known, saved), waiting), waiting, at };
}
