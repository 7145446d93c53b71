import { integer, isMap, type JsonMap, listOf, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import type { Choice } from './choices';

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

/** A purpose with its texts in the shopper's language, and the ways of contact for it. */
export interface Purpose {
  readonly id: string;
  readonly label: string;
  readonly description: string;
  readonly channels: readonly { readonly label: string; readonly choice: Choice }[];
}

/** Returns all choices that the service offers, without a decision. */
export function allChoices(culture: JsonMap): readonly Choice[] {
  return purposeTexts(culture).flatMap(({ id: purposeId, customPreferences }) =>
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
 * Returns the purposes with the shopper's choices, in the order of the service. Choices for which the service has no
 * texts are left out.
 */
export function purposesWithChoices(culture: JsonMap, choices: readonly Choice[]): readonly Purpose[] {
  const places = listOf(Place).read(valueAt(culture, 'purposesMap') ?? []);
  const placeOf = (id: string) => places.find(({ PurposeId }) => PurposeId === id)?.Order ?? -1;
  return purposeTexts(culture)
    .map(({ id, label, description, customPreferences }) => {
      const channels = choices
        .filter(({ purposeId }) => purposeId === id)
        .flatMap((choice) => {
          const category = customPreferences.find(({ id: known }) => known === choice.purposeCategoryId);
          const option = category?.customPreferenceOptions.find(({ id: known }) => known === choice.categoryOptionId);
          return option ? [{ label: option.label.replace(/^.*_/s, ''), choice }] : [];
        })
        .sort((one, other) => (one.label.toLowerCase() < other.label.toLowerCase() ? -1 : 1));
      return { id, label, description, channels };
    })
    .filter(({ channels }) => channels.length > 0)
    .sort((one, other) => placeOf(one.id) - placeOf(other.id));
}

/** Returns the texts above the purposes, and that of the button below them. */
export function preferenceTexts(culture: JsonMap) {
  const words = (...path: readonly string[]) => {
    const found = valueAt(culture, ...path, 'text');
    return typeof found === 'string' ? found : '';
  };
  return { title: words('title'), message: words('description'), save: words('buttons', 'saveChoiceButton') };
}

function purposeTexts(culture: JsonMap): readonly PurposeText[] {
  return listOf(PurposeText).read(valueAt(culture, 'purposes') ?? []);
}

function valueAt(culture: JsonMap, ...path: readonly string[]): unknown {
  return ['MobileData', 'ucPurposesData', ...path].reduce<unknown>(
    (place, key) => (isMap(place) ? place[key] : undefined),
    culture,
  );
}
