import type { Device } from '../../platform/device';
import type { SecretStore } from '../../platform/secretStore';
import { withLock } from '../../platform/withLock';
import { deepEqual } from '../../records/values';
import {
  allPurposes,
  type ContactChoice,
  isForSameOption,
  mergeChoices,
  readSentContactChoices,
  readUnsentContactChoices,
  storeSentContactChoices,
  storeUnsentContactChoices,
} from './choices';
import { type ConsentServiceConfig, fetchContactChoicesAndAddMissing, sendConsentReceipt } from './consentService';

/**
 * The minimum time between two consent receipts of a shopper. A receipt is the request that tells the consent service
 * what the shopper has chosen. Changes within this time are sent together.
 */
const receiptIntervalMs = 180_000;

type Stores = Pick<Device, 'secrets' | 'store'>;

/** Stores a shopper's changes until `sendUnsentReceipts` has sent them. */
export function queueContactChoices(
  device: Stores,
  identifier: string,
  changes: readonly ContactChoice[],
): Promise<void> {
  return withLock('consent', async () => {
    const unsent = await readUnsentContactChoices(device.secrets);
    await storeUnsentContactChoices(device, {
      ...unsent,
      [identifier]: mergeChoices(unsent[identifier] ?? [], changes),
    });
  });
}

/**
 * Stores a single choice for all purposes: the shopper allows everything, or forbids everything. This choice replaces
 * the shopper's other unsent choices.
 */
export function queueContactChoiceForAllPurposes(device: Stores, identifier: string, enabled: number): Promise<void> {
  return withLock('consent', async () => {
    const unsent = await readUnsentContactChoices(device.secrets);
    await storeUnsentContactChoices(device, { ...unsent, [identifier]: [{ ...allPurposes, enabled }] });
  });
}

/**
 * Replaces a stored "allow everything" or "forbid everything" with one choice for each option. The list of options is
 * only loaded if it is needed.
 */
export async function expandUnsentChoicesForAllPurposes(
  device: Stores,
  loadAllOptions: () => readonly ContactChoice[] | Promise<readonly ContactChoice[]>,
): Promise<void> {
  if (!Object.values(await readUnsentContactChoices(device.secrets)).some(beginsWithAllPurposes)) return;
  const allOptions = await loadAllOptions();
  return withLock('consent', async () => {
    // Read again, because the shopper may have made other choices while the options were loaded.
    const unsent = Object.entries(await readUnsentContactChoices(device.secrets));
    const expanded = unsent.map(([identifier, choices]) => [identifier, expandAllPurposes(choices, allOptions)]);
    await storeUnsentContactChoices(device, Object.fromEntries(expanded));
  });
}

/**
 * If the first choice is for all purposes, replaces it with one choice for each option. The choices after it in the
 * list, which are for single options, are kept.
 */
function expandAllPurposes(
  choices: readonly ContactChoice[],
  allOptions: readonly ContactChoice[],
): readonly ContactChoice[] {
  const [first, ...laterChoices] = choices;
  if (!first || !beginsWithAllPurposes(choices)) return choices;
  const singleChoices = allOptions.map((option) => ({ ...option, enabled: first.enabled }));
  return mergeChoices(singleChoices, laterChoices);
}

/**
 * Whether the list contains a single choice for all purposes at once. Such a choice always comes first, because it
 * replaces all choices made before it.
 */
function beginsWithAllPurposes([first]: readonly ContactChoice[]): boolean {
  return first !== undefined && isForSameOption(first, allPurposes);
}

/**
 * Sends the unsent choices of each shopper as a consent receipt, even if the shopper has signed out since. Rejects if a
 * receipt can't be sent; its choices stay stored. If the current shopper's latest receipt was sent only recently, their
 * new choices have to wait: `retryAfterMs` is the remaining time, or 0.
 */
export function sendUnsentReceipts(
  device: Stores,
  currentIdentifier: () => Promise<string | undefined>,
  config: ConsentServiceConfig,
): Promise<{ readonly retryAfterMs: number }> {
  // Choices are stored under a separate lock, so that shoppers can go on choosing while receipts are being sent.
  return withLock('consent receipts', async () => {
    const currentShopper = (await currentIdentifier()) ?? '';
    const unsent = await readUnsentContactChoices(device.secrets);
    const { at } = await readSentContactChoices(device.secrets, currentShopper);
    const retryAfterMs = unsent[currentShopper] ? Math.max(0, at + receiptIntervalMs - Date.now()) : 0;
    const isDue = (identifier: string) => identifier !== currentShopper || retryAfterMs === 0;
    const dueReceipts = Object.entries(unsent).filter(([identifier]) => isDue(identifier));
    const errors: unknown[] = [];
    for (const [identifier, choices] of dueReceipts) {
      // If the service refuses a receipt, the others are still sent.
      await sendConsentReceipt(identifier, choices, config)
        .then(() => markAsSent(device, identifier, choices, currentIdentifier))
        .catch((error) => errors.push(error));
    }
    if (errors.length > 0) throw errors[0];
    return { retryAfterMs };
  });
}

/** Marks these choices as received by the consent service. */
function markAsSent(
  device: Stores,
  identifier: string,
  received: readonly ContactChoice[],
  currentIdentifier: () => Promise<string | undefined>,
): Promise<void> {
  return withLock('consent', async () => {
    // The phone only keeps the sent choices of the shopper who is signed in.
    if (identifier === (await currentIdentifier())) await addToSentChoices(device.secrets, identifier, received);
    const unsent = await readUnsentContactChoices(device.secrets);
    // Choices that the shopper has made in the meantime still have to be sent.
    const newer = (unsent[identifier] ?? []).filter((choice) => !received.some((other) => deepEqual(choice, other)));
    await storeUnsentContactChoices(device, { ...unsent, [identifier]: newer });
  });
}

async function addToSentChoices(
  secrets: SecretStore,
  identifier: string,
  received: readonly ContactChoice[],
): Promise<void> {
  const { choices, at } = await readSentContactChoices(secrets, identifier);
  // The app also sends receipts without a decision. They don't restart the minimum time between two receipts.
  // Otherwise, they would delay the receipt for the shopper's first real choice.
  const hasDecision = received.some(({ enabled }) => enabled !== -1);
  const sentAt = hasDecision ? Date.now() : at;
  await storeSentContactChoices(secrets, identifier, mergeChoices(choices, received), sentAt);
}

/**
 * Merges the choices stored by the consent service with those on the phone. Options without a choice in either place
 * are queued, so that the service learns later that they are undecided. If choices were sent to the service recently,
 * returns the choices on the phone without asking the service.
 */
export async function fetchContactChoicesButKeepNewer(
  device: Stores,
  identifier: string,
  allChoices: readonly ContactChoice[],
  config: ConsentServiceConfig,
): Promise<readonly ContactChoice[]> {
  const { secrets } = device;
  // Read the stored choices before asking the service for its choices. If a new choice reaches the service during that
  // request, the response doesn't include it yet, and the phone no longer lists it as unsent. Reading the phone
  // afterwards would lose it.
  const onPhone = await mergeSentAndUnsentChoicesIntoOptions(secrets, identifier, allChoices);
  // For some time after new choices were sent, the service still returns the old ones. During this time, the choices on
  // the phone count.
  if (Date.now() - onPhone.sentAt < receiptIntervalMs) return onPhone.choices;

  const fromService = await fetchContactChoicesAndAddMissing(identifier, onPhone.choices, config);
  const { at: sentAt } = await readSentContactChoices(secrets, identifier);
  // If new choices were sent while this request was running, the response may not include them yet.
  if (sentAt !== onPhone.sentAt)
    return (await mergeSentAndUnsentChoicesIntoOptions(secrets, identifier, allChoices)).choices;

  // Store the response right after this check, so that no receipt can be sent in between.
  await storeSentContactChoices(secrets, identifier, fromService, sentAt);
  const undecided = findUndecided(fromService, onPhone.choices);
  if (undecided.length > 0) await queueContactChoices(device, identifier, undecided);
  return mergeChoices(mergeChoices(allChoices, fromService), onPhone.unsent);
}

/** Returns the options for which neither the consent service nor the phone knows a decision. */
function findUndecided(
  fromService: readonly ContactChoice[],
  onPhone: readonly ContactChoice[],
): readonly ContactChoice[] {
  const isDecidedOnPhone = (choice: ContactChoice) =>
    onPhone.some((other) => other.enabled !== -1 && isForSameOption(other, choice));
  return fromService.filter((choice) => choice.enabled === -1 && !isDecidedOnPhone(choice));
}

interface StoredContactChoices {
  /** The shopper's choices, exactly one for each contact option. */
  readonly choices: readonly ContactChoice[];
  readonly unsent: readonly ContactChoice[];
  /** When choices were last sent to the consent service, in milliseconds since 1970, or 0. */
  readonly sentAt: number;
}

/** Returns the choices that are stored on the phone, without asking the consent service. */
export async function mergeSentAndUnsentChoicesIntoOptions(
  secrets: SecretStore,
  identifier: string,
  allOptions: readonly ContactChoice[],
): Promise<StoredContactChoices> {
  const { choices: sent, at: sentAt } = await readSentContactChoices(secrets, identifier);
  const { [identifier]: unsent = [] } = await readUnsentContactChoices(secrets);
  return { choices: mergeChoices(mergeChoices(allOptions, sent), unsent), unsent, sentAt };
}
