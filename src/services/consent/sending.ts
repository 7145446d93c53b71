import type { Device } from '../../platform/device';
import { oneAtATime } from '../../platform/oneAtATime';
import { equal } from '../../records/values';
import { type Choice, isSame, keepWaiting, saveChoices, savedChoices, waitingChoices, withChanges } from './choices';
import { type ConsentConfig, preferences, sendReceipt } from './consentService';

/** Changes that follow each other within so many milliseconds go out together. */
const pause = 180_000;

type Stores = Pick<Device, 'secrets' | 'store'>;

/** Keeps what the shopper has chosen, from where `sendWaiting` sends it: now, or when the network is back. */
export function choose(device: Stores, identifier: string, changes: readonly Choice[]): Promise<void> {
  return oneAtATime('consent', async () => {
    const waiting = await waitingChoices(device.secrets);
    await keepWaiting(device, { ...waiting, [identifier]: withChanges(waiting[identifier] ?? [], changes) });
  });
}

/**
 * Sends what waits, also for those who have signed out since. It fails without an answer, and what has not arrived waits
 * on. The answer is in how many milliseconds to come back, when the shopper's last receipt went out only just now.
 */
export function sendWaiting(device: Stores, shopper: string | undefined, config: ConsentConfig): Promise<number> {
  // Whoever chooses meanwhile doesn't wait for the service.
  return oneAtATime('consent receipts', async () => {
    let rest = 0;
    for (const [identifier, choices] of Object.entries(await waitingChoices(device.secrets))) {
      const { at } = await savedChoices(device.secrets);
      const left = identifier === shopper ? at + pause - Date.now() : 0;
      if (left > 0) rest = Math.min(left, pause);
      else {
        await sendReceipt(identifier, choices, config);
        await settle(device, identifier, choices, identifier === shopper);
      }
    }
    return rest;
  });
}

/** These have arrived. What was chosen since then waits on. */
function settle(device: Stores, identifier: string, sent: readonly Choice[], isShoppers: boolean): Promise<void> {
  const { secrets } = device;
  return oneAtATime('consent', async () => {
    if (isShoppers) {
      const { choices, at } = await savedChoices(secrets);
      // That there is no decision yet was no news from the shopper, whose first one must not wait for it.
      const isDecided = sent.some(({ enabled }) => enabled !== -1);
      await saveChoices(secrets, withChanges(choices, sent), isDecided ? Date.now() : at);
    }
    const waiting = await waitingChoices(secrets);
    const left = (waiting[identifier] ?? []).filter((choice) => !sent.some((other) => equal(choice, other)));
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
  const { choices: saved } = await savedChoices(secrets);
  const local = withChanges(known, saved);
  const merged = await preferences(identifier, local, config);
  const { [identifier]: waiting = [] } = await waitingChoices(secrets);
  const decided = withChanges(local, waiting);
  const isDecided = (choice: Choice) => decided.some((own) => own.enabled !== -1 && isSame(own, choice));
  const open = merged.filter((choice) => choice.enabled === -1 && !isDecided(choice));
  if (open.length > 0) await choose(device, identifier, open);
  const { at } = await savedChoices(secrets);
  await saveChoices(secrets, merged, at);
  return withChanges(merged, waiting);
}
