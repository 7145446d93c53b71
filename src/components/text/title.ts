/*
 * Defines the title component and what other text components reuse from it: its older properties,
 * its conversion rules and the lookup from size names to font size tokens. `fontSize` feeds both
 * size limits, while the named `size` sets the font size itself.
 */
import type { FontSizeToken } from '../../design/tokens';
import type { OlderFieldRule } from '../../engine/nodes/readWithOlderForm';
import { boolean, integer, real, required, text } from '../../records/codecs';
import { record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { defineTextComponent } from './Text';

export const TitleLegacyProperties = record('TitleLegacyProperties', {
  text: required(text()),
  size: text('h1'),
  fontSize: real(),
  color: text('dark'),
  align: text('left'),
  italic: boolean(false),
  underline: boolean(false),
  lineThrough: boolean(false),
  maxLines: integer(),
  semanticLabel: text(),
});

/** The defaults of a title, and the rules that convert the properties of older documents. */
export const titleRules: Readonly<Record<string, OlderFieldRule>> = {
  maxFontSize: { from: 'fontSize', as: convertOlder.fontSize },
  minFontSize: { from: 'fontSize', as: convertOlder.fontSize },
  color: { from: 'color', as: convertOlder.color, else: 'qx-color-neutral-100' },
  decorations: {
    trueKeys: ['underline', 'lineThrough'],
    wins: true,
    // Holds if `decorations` is missing or an empty list. A list such as ['overline'] turns this
    // rule off.
    when: (_, { decorations }) => !decorations || (Array.isArray(decorations) && decorations.length === 0),
  },
};

export const title = defineTextComponent({
  record: TitleLegacyProperties,
  rules: {
    ...titleRules,
    fontSize: { from: 'size', as: fontSizeFromName, else: 'qx-font-size-8' },
    fontWeight: { else: 'qx-font-weight-semibold' },
  },
});

/**
 * Can be passed to rules above `sizes`, but calling it before `sizes` is initialised would throw.
 */
export function fontSizeFromName(name: string): FontSizeToken {
  // Names are case-sensitive: 'H1' isn't found and gets the same token as 'small'.
  return sizes.get(name) ?? 'qx-font-size-1';
}

const sizes = new Map<string, FontSizeToken>([
  ['small', 'qx-font-size-1'],
  ['medium', 'qx-font-size-2'],
  ['large', 'qx-font-size-3'],
  ['h1', 'qx-font-size-8'],
  ['h2', 'qx-font-size-7'],
  ['h3', 'qx-font-size-6'],
  ['h4', 'qx-font-size-5'],
  ['h5', 'qx-font-size-3'],
  ['h6', 'qx-font-size-1'],
]);
