import { resolveColorName } from '../design/colors';
import { findNearestFontSize, findSpaceTokenForPixels, type SpaceToken } from '../design/tokens';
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

/** What the values of older documents are today. Undefined: the older value says nothing. */
export const convertOlder = {
  color: resolveColorName,
  space: (pixels: number | string): SpaceToken | undefined => findSpaceTokenForPixels(toNumber(pixels) ?? Number.NaN),
  fontSize: findNearestFontSize,
  /** The font package of an older icon doesn't count. */
  icon: ({ iconCode, iconName, iconFontFamily }: RecordOf<typeof LegacyIconProperties>) =>
    IconDefinition.read({ iconCode, iconName, iconFontFamily }),
  /** A text out of another component's parameters, which nobody has read yet. */
  text: (value: unknown) => (typeof value === 'string' ? value : undefined),
  list: (item: unknown) => [item],
  negate: (value: Bindable<boolean>): Bindable<boolean> =>
    value instanceof ReactiveValue
      ? new ReactiveValue(!value.value, value.reactivePath, (held) => !value.convert(held))
      : !value,
};
