import type { Device } from '../../platform/device';
import type { SecretStore } from '../../platform/secretStore';
import { unsentMark } from '../../platform/settings';
import { integer, listOf, mapOf, required, text } from '../../records/kinds';
import { type Of, record } from '../../records/record';
import { parseJson } from '../../records/values';

/** One way to be reached for one purpose, with what the shopper has chosen: 1 is yes, 0 no, -1 nothing yet. */
export const Choice = record('PurposeOption', {
  purposeId: required(text()),
  purposeCategoryId: required(text()),
  categoryOptionId: required(text()),
  enabled: required(integer()),
});
export type Choice = Of<typeof Choice>;

export function isSame(one: Choice, other: Choice): boolean {
  return (
    one.purposeId === other.purposeId &&
    one.purposeCategoryId === other.purposeCategoryId &&
    one.categoryOptionId === other.categoryOptionId
  );
}

/** A newer choice takes the place of the one that it is about. */
export function withChanges(choices: readonly Choice[], changes: readonly Choice[]): readonly Choice[] {
  const kept = choices.map((choice) => changes.findLast((change) => isSame(change, choice)) ?? choice);
  return [...kept, ...changes.filter((change) => !choices.some((choice) => isSame(choice, change)))];
}

const keys = {
  saved: 'one_trust:saved_purposes',
  savedAt: 'one_trust:saved_request_date',
  waiting: 'one_trust_temp:waiting',
};
const choiceList = listOf(Choice);

/** What the consent service has been told last. */
export async function savedChoices(secrets: SecretStore): Promise<{ choices: readonly Choice[]; at: number }> {
  const { [keys.saved]: saved = '[]', [keys.savedAt]: at = '' } = await secrets.read([keys.saved, keys.savedAt]);
  return { choices: choiceList.read(JSON.parse(saved)), at: Date.parse(at) || 0 };
}

export async function saveChoices(secrets: SecretStore, saved: readonly Choice[], at = Date.now()): Promise<void> {
  await secrets.write({ [keys.saved]: JSON.stringify(saved), [keys.savedAt]: new Date(at).toISOString() });
}

export async function forgetSavedChoices(secrets: SecretStore): Promise<void> {
  await secrets.remove([keys.saved, keys.savedAt]);
}

/** What still has to be sent, by those whose choices they are: somebody else may be signed in by then. */
export type Waiting = Readonly<Record<string, readonly Choice[]>>;

export async function waitingChoices(secrets: SecretStore): Promise<Waiting> {
  const { [keys.waiting]: stored = '{}' } = await secrets.read([keys.waiting]);
  return mapOf(choiceList).read(parseJson(stored));
}

/** The mark is there before the choices, and goes after them. */
export async function keepWaiting({ secrets, store }: Pick<Device, 'secrets' | 'store'>, waiting: Waiting) {
  const left = Object.entries(waiting).filter(([, choices]) => choices.length > 0);
  if (left.length > 0) {
    store.write(unsentMark, 'true');
    await secrets.write({ [keys.waiting]: JSON.stringify(Object.fromEntries(left)) });
  } else {
    await secrets.remove([keys.waiting]);
    store.remove(unsentMark);
  }
}
