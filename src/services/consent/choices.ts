import type { Device } from '../../platform/device';
import type { SecretStore } from '../../platform/secretStore';
import { unsentConsentKey } from '../../platform/settings';
import { integer, listOf, mapOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJsonOrThrow } from '../../records/values';

/**
 * Whether the shop may contact the shopper in one way for one purpose, such as by email about offers. `enabled` is 1
 * for yes, 0 for no, and -1 if the shopper hasn't chosen yet.
 */
export const ContactChoice = record('PurposeOption', {
  purposeId: required(text()),
  purposeCategoryId: required(text()),
  categoryOptionId: required(text()),
  enabled: required(integer()),
});
export type ContactChoice = RecordOf<typeof ContactChoice>;

/** Stands for all purposes, if the shopper chooses before the consent service has sent the list of purposes. */
export const allPurposes: ContactChoice = { purposeId: '', purposeCategoryId: '', categoryOptionId: '', enabled: -1 };

export function isForSameOption(one: ContactChoice, other: ContactChoice): boolean {
  return (
    one.purposeId === other.purposeId &&
    one.purposeCategoryId === other.purposeCategoryId &&
    one.categoryOptionId === other.categoryOptionId
  );
}

/** Replaces choices with newer ones for the same option, and adds those for new options. */
export function mergeChoices(
  choices: readonly ContactChoice[],
  changes: readonly ContactChoice[],
): readonly ContactChoice[] {
  const updated = choices.map((choice) => changes.findLast((change) => isForSameOption(change, choice)) ?? choice);
  return [...updated, ...changes.filter((change) => !choices.some((choice) => isForSameOption(choice, change)))];
}

/**
 * Removes the purposes for which the shopper has made no choice. Sending them would overwrite an earlier choice that
 * only the consent service knows.
 */
export function omitUndecidedPurposes(choices: readonly ContactChoice[]): readonly ContactChoice[] {
  const purposes = new Set(choices.filter(({ enabled }) => enabled !== -1).map(({ purposeId }) => purposeId));
  return choices.filter(({ purposeId }) => purposes.has(purposeId));
}

const keys = {
  saved: 'one_trust:saved_purposes',
  savedAt: 'one_trust:saved_request_date',
  waiting: 'one_trust_temp:waiting',
};
/** Choices, keyed by the id of the shopper who made them, because another shopper may have signed in since. */
type Choices = Readonly<Record<string, readonly ContactChoice[]>>;
const Choices = mapOf(listOf(ContactChoice));

/** Parses stored choices. If they can't be read, they are lost, but the shopper can choose again. */
function parseChoices(stored = '{}'): Choices {
  try {
    return Choices.read(parseJsonOrThrow(stored));
  } catch {
    return {};
  }
}

/**
 * Returns the choices that this shopper last sent to the consent service, and the time at which they were sent. The
 * time is in milliseconds since 1970, or 0 if nothing was sent yet.
 */
export async function readSentContactChoices(
  secrets: SecretStore,
  identifier: string,
): Promise<{ readonly choices: readonly ContactChoice[]; readonly at: number }> {
  const { [keys.saved]: saved, [keys.savedAt]: date = '' } = await secrets.read([keys.saved, keys.savedAt]);
  const { [identifier]: choices = [] } = parseChoices(saved);
  const at = Date.parse(date) || 0;
  // If the time is in the future, the phone's clock was wrong.
  const isTimeValid = choices.length > 0 && at <= Date.now();
  return { choices, at: isTimeValid ? at : 0 };
}

/** Stores the choices that the consent service has received, and deletes the choices of any earlier shopper. */
export async function storeSentContactChoices(
  secrets: SecretStore,
  identifier: string,
  choices: readonly ContactChoice[],
  sentAt = Date.now(),
): Promise<void> {
  await secrets.write({
    [keys.saved]: JSON.stringify({ [identifier]: choices }),
    [keys.savedAt]: new Date(sentAt).toISOString(),
  });
}

export async function deleteSentContactChoices(secrets: SecretStore): Promise<void> {
  await secrets.remove([keys.saved, keys.savedAt]);
}

/** Returns all choices that still have to be sent, also those of shoppers who have signed out since. */
export async function readUnsentContactChoices(secrets: SecretStore): Promise<Choices> {
  const { [keys.waiting]: stored } = await secrets.read([keys.waiting]);
  return parseChoices(stored);
}

/**
 * Stores the choices that still have to be sent. The setting `unsentConsentKey` says whether there are any. It is
 * written before the choices and removed after them, so that no choice is overlooked if the app closes in between.
 */
export async function storeUnsentContactChoices(
  { secrets, store }: Pick<Device, 'secrets' | 'store'>,
  unsent: Choices,
): Promise<void> {
  const nonEmpty = Object.entries(unsent).filter(([, choices]) => choices.length > 0);
  if (nonEmpty.length > 0) {
    store.write(unsentConsentKey, 'true');
    await secrets.write({ [keys.waiting]: JSON.stringify(Object.fromEntries(nonEmpty)) });
  } else {
    await secrets.remove([keys.waiting]);
    store.remove(unsentConsentKey);
  }
}
