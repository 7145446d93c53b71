import { integer, isMap, type JsonMap, listOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import type { ContactChoice } from './choices';

const Option = record('PurposeOptionText', { id: text(''), label: text('') });
const Category = record('PurposeCategory', {
  id: text(''),
  name: text(''),
  customPreferenceOptions: listOf(Option)([]),
});
const PurposeText = record('Purpose', {
  id: required(text()),
  label: text(''),
  description: text(''),
  customPreferences: listOf(Category)([]),
});
type PurposeText = RecordOf<typeof PurposeText>;
const Place = record('PurposePlace', { PurposeId: text(''), Order: integer(0) });

/**
 * A purpose for which the shop may contact the shopper, such as offers, with its texts in the shopper's language and
 * its channels, such as email.
 */
export interface Purpose {
  readonly id: string;
  readonly label: string;
  readonly description: string;
  readonly channels: readonly { readonly label: string; readonly choice: ContactChoice }[];
}

/** The texts of the sheet on which shoppers choose how the shop may contact them. */
export interface ContactConsentTexts {
  readonly title: string;
  readonly message: string;
  /** The label of the button that saves the choices. */
  readonly save: string;
}

/** Returns all choices that the consent service offers, each marked as undecided. */
export function createUndecidedContactChoices(textsAndPurposes: JsonMap): readonly ContactChoice[] {
  return purposeTexts(textsAndPurposes).flatMap(({ id: purposeId, customPreferences }) =>
    customPreferences.flatMap(({ id: purposeCategoryId, customPreferenceOptions }) =>
      customPreferenceOptions.map(({ id: categoryOptionId }) => ({
        purposeId,
        purposeCategoryId,
        categoryOptionId,
        enabled: -1,
      })),
    ),
  );
}

/**
 * Returns the purposes with the shopper's choices, sorted by the order that the consent service defines. Choices for
 * which the service has no texts are left out.
 */
export function listPurposesThatHaveChannels(
  textsAndPurposes: JsonMap,
  choices: readonly ContactChoice[],
): readonly Purpose[] {
  const positions = listOf(Place).read(valueAt(textsAndPurposes, 'purposesMap') ?? []);
  const positionOf = (id: string) => positions.find(({ PurposeId }) => PurposeId === id)?.Order ?? -1;
  return purposeTexts(textsAndPurposes)
    .map((purpose) => {
      const { id, label, description } = purpose;
      return { id, label, description, channels: channelsOf(purpose, choices) };
    })
    .filter(({ channels }) => channels.length > 0)
    .sort((one, other) => positionOf(one.id) - positionOf(other.id));
}

/** Returns the channels through which the shop may contact the shopper for a purpose, sorted by their label. */
function channelsOf({ id, customPreferences }: PurposeText, choices: readonly ContactChoice[]): Purpose['channels'] {
  const choicesOfPurpose = choices.filter(({ purposeId }) => purposeId === id);
  const channels = choicesOfPurpose.flatMap((choice) => {
    const category = customPreferences.find((each) => each.id === choice.purposeCategoryId);
    const option = category?.customPreferenceOptions.find((each) => each.id === choice.categoryOptionId);
    return option ? [{ label: readChannelName(option.label), choice }] : [];
  });
  return channels.sort((one, other) => (one.label.toLowerCase() < other.label.toLowerCase() ? -1 : 1));
}

/** Labels look like "offers_Email": the name of the purpose, then the name of the channel. */
function readChannelName(label: string): string {
  return label.replace(/^.*_/s, '');
}

/** Returns the texts of the sheet for contact settings: its title, its message and the label of its button. */
export function readContactConsentDialogTexts(textsAndPurposes: JsonMap): ContactConsentTexts {
  const textAt = (...path: readonly string[]) => {
    const value = valueAt(textsAndPurposes, ...path, 'text');
    return typeof value === 'string' ? value : '';
  };
  return { title: textAt('title'), message: textAt('description'), save: textAt('buttons', 'saveChoiceButton') };
}

function purposeTexts(textsAndPurposes: JsonMap): readonly PurposeText[] {
  return listOf(PurposeText).read(valueAt(textsAndPurposes, 'purposes') ?? []);
}

function valueAt(textsAndPurposes: JsonMap, ...path: readonly string[]): unknown {
  let value: unknown = textsAndPurposes;
  for (const key of ['MobileData', 'ucPurposesData', ...path]) value = isMap(value) ? value[key] : undefined;
  return value;
}
