import { findColorTokenByAnyName } from '../design/colors';
import { findNearestFontSize, findSpaceTokenNearPixels, type SpaceToken } from '../design/tokens';
import { type Bindable, ReactiveValue } from '../engine/nodes/reactiveValue';
import { integer, text, toNumber } from '../records/codecs';
import { type RecordOf, record } from '../records/record';
import { IconDefinition } from './pictures/Icon';

export const LegacyIconProperties = record('LegacyIconProperties', {
  iconCode: integer(),
  iconFontFamily: text('MaterialIcons'),
  iconFontPackage: text(),
  iconName: text(),
});

/**
 * Converts values from older documents to current ones. Returns undefined for a value without a current counterpart.
 */
export const convertOlder = {
  color: findColorTokenByAnyName,
  space: (pixels: number | string): SpaceToken | undefined => findSpaceTokenNearPixels(toNumber(pixels) ?? Number.NaN),
  fontSize: findNearestFontSize,
  /** `iconFontPackage` is ignored. */
  icon: ({ iconCode, iconName, iconFontFamily }: RecordOf<typeof LegacyIconProperties>) =>
    IconDefinition.read({ iconCode, iconName, iconFontFamily }),
  /**
   * Reads a parameter that hasn't been validated, because it belongs to a nested component. Returns undefined if the
   * parameter isn't a string.
   */
  text: (value: unknown) => (typeof value === 'string' ? value : undefined),
  list: (item: unknown) => [item],
  negate: (value: Bindable<boolean>): Bindable<boolean> =>
    value instanceof ReactiveValue
      ? new ReactiveValue(!value.value, value.reactivePath, (stateValue) => !value.convert(stateValue))
      : !value,
};
