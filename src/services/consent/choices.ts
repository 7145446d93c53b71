import type { Device } from '../../platform/device';
import type { SecretStore } from '../../platform/secretStore';
import { unsentConsentKey } from '../../platform/settings';
import { integer, listOf, mapOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { parseJson } from '../../records/values';

/** One way to be reached for one purpose, with what the shopper has chosen: 1 is yes, 0 no, -1 nothing yet. */
export const Choice = record('PurposeOption', {
  purposeId: required(text()),
  purposeCategoryId: required(text()),
  categoryOptionId: required(text()),
  enabled: required(integer()),
});
export type Choice = RecordOf<typeof Choice>;

/** Is about all purposes, and chosen before the service has said which there are. */
export const allPurposes: Choice = { purposeId: '', purposeCategoryId: '', categoryOptionId: '', enabled: -1 };

export function isForSameOption(one: Choice, other: Choice): boolean {
  return (
    one.purposeId === other.purposeId &&
    one.purposeCategoryId === other.purposeCategoryId &&
    one.categoryOptionId === other.categoryOptionId
  );
}

/** A newer choice takes the place of the one that it is about. */
export function mergeChoices(choices: readonly Choice[], changes: readonly Choice[]): readonly Choice[] {
  const kept = choices.map((choice) => changes.findLast((change) => isForSameOption(change, choice)) ?? choice);
  return [...kept, ...changes.filter((change) => !choices.some((choice) => isForSameOption(choice, change)))];
}

/** Without the purposes about which nobody has said anything. The service may know more of them. */
export function omitUndecidedPurposes(choices: readonly Choice[]): readonly Choice[] {
  const purposes = new Set(choices.filter(({ enabled }) => enabled !== -1).map(({ purposeId }) => purposeId));
  return choices.filter(({ purposeId }) => purposes.has(purposeId));
}

const keys = {
  saved: 'one_trust:saved_purposes',
  savedAt: 'one_trust:saved_request_date',
  waiting: 'one_trust_temp:waiting',
};
/** Choices by those who made them: somebody else may be signed in by now. */
type Choices = Readonly<Record<string, readonly Choice[]>>;
const Choices = mapOf(listOf(Choice));

/** What can't be read is lost, but must not keep anybody from choosing anew. */
function parseChoices(stored = '{}'): Choices {
  try {
    return Choices.read(parseJson(stored));
  } catch {
    return {};
  }
}

/** What the consent service has been told last by this shopper, and when: 0 for never. */
export async function readSentChoices(secrets: SecretStore, identifier: string) {
  const { [keys.saved]: saved, [keys.savedAt]: date = '' } = await secrets.read([keys.saved, keys.savedAt]);
  const { [identifier]: choices = [] } = parseChoices(saved);
  const at = Date.parse(date) || 0;
  // The phone's clock may have been wrong.
  return { choices, at: choices.length > 0 && at <= Date.now() ? at : 0 };
}

export async function storeSentChoices(
  secrets: SecretStore,
  identifier: string,
  choices: readonly Choice[],
  sentAt = Date.now(),
): Promise<void> {
  await secrets.write({
    [keys.saved]: JSON.stringify({ [identifier]: choices }),
    [keys.savedAt]: new Date(sentAt).toISOString(),
  });
}

export async function deleteSentChoices(secrets: SecretStore): Promise<void> {
  await secrets.remove([keys.saved, keys.savedAt]);
}

/** What still has to be sent, also for those who have signed out since. */
export async function readUnsentChoices(secrets: SecretStore): Promise<Choices> {
  const { [keys.waiting]: stored } = await secrets.read([keys.waiting]);
  return parseChoices(stored);
}

/** The mark is there before the choices, and goes after them. */
export async function storeUnsentChoices({ secrets, store }: Pick<Device, 'secrets' | 'store'>, waiting: Choices) {
  const left = Object.entries(waiting).filter(([, choices]) => choices.length > 0);
  if (left.length > 0) {
    store.write(unsentConsentKey, 'true');
    await secrets.write({ [keys.waiting]: JSON.stringify(Object.fromEntries(left)) });
  } else {
    await secrets.remove([keys.waiting]);
    store.remove(unsentConsentKey);
  }
}
