import { oneAtATime } from '../../platform/oneAtATime';
import type { SecretStore } from '../../platform/secretStore';
import {
  type Choice,
  forgetWaiting,
  isSame,
  keepWaiting,
  saveChoices,
  savedChoices,
  waitingChoices,
  withChanges,
} from './choices';
import { type ConsentConfig, preferences, sendReceipt } from './consentService';

/** Changes that follow each other within so many milliseconds go out together. */
const pause = 180_000;

/** Keeps what the shopper has chosen, from where `sendWaiting` sends it: now, or when the network is back. */
export async function choose(secrets: SecretStore, identifier: string, changes: readonly Choice[]): Promise<void> {
  await oneAtATime('consent', async () => {
    const waiting = await waitingChoices(secrets);
    const earlier = waiting?.identifier === identifier ? waiting.choices : [];
    await keepWaiting(secrets, { identifier, choices: withChanges(earlier, changes) });
  });
}

/**
 * Sends what waits. It fails without an answer, and all of it waits on. The answer is in how many milliseconds to come
 * back, when the last receipt went out only just now.
 */
export function sendWaiting(secrets: SecretStore, config: ConsentConfig): Promise<number> {
  return oneAtATime('consent', async () => {
    const waiting = await waitingChoices(secrets);
    if (!waiting) return 0;
    const { choices, at } = await savedChoices(secrets);
    const left = at + pause - Date.now();
    if (left > 0) return Math.min(left, pause);
    await sendReceipt(waiting.identifier, waiting.choices, config);
    await saveChoices(secrets, withChanges(choices, waiting.choices));
    await forgetWaiting(secrets);
    return 0;
  });
}

/**
 * Brings together what the consent service and the phone know of a shopper. Where neither has a decision, the service
 * is told that there is none.
 */
export async function synchronise(
  secrets: SecretStore,
  identifier: string,
  known: readonly Choice[],
  config: ConsentConfig,
): Promise<readonly Choice[]> {
  const { choices: saved } = await savedChoices(secrets);
  const local = withChanges(known, saved);
  const merged = await preferences(identifier, local, config);
  const waiting = await waitingChoices(secrets);
  const decided = withChanges(local, waiting?.identifier === identifier ? waiting.choices : []);
  const isDecided = (choice: Choice) => decided.some((own) => own.enabled !== -1 && isSame(own, choice));
  const open = merged.filter((choice) => choice.enabled === -1 && !isDecided(choice));
  if (open.length > 0) await choose(secrets, identifier, open);
  const { at } = await savedChoices(secrets);
  await saveChoices(secrets, merged, at);
  return withChanges(merged, waiting?.identifier === identifier ? waiting.choices : []);
}
