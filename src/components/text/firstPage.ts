import type { FontSizeToken } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import type { Older, Rule } from '../../engine/nodes/merge';
import type { Settled } from '../../engine/nodes/settle';
import type { Of } from '../../records/record';
import { older } from '../older';
import {
  TextDefinition,
  TextViewLegacyProperties,
  TextViewTemplateDefinition,
  TextViewTemplateLegacyProperties,
  TitleLegacyProperties,
} from './definitions';
import { useProvidedValues } from './providedValues';
import { drawText } from './Text';

/** A title looks like one also where its text is bound and the older form says nothing. */
const rules: Readonly<Record<string, Rule>> = {
  maxFontSize: { from: 'fontSize', as: older.fontSize },
  minFontSize: { from: 'fontSize', as: older.fontSize },
  color: { from: 'color', as: older.color, else: 'qx-color-neutral-100' },
  decorations: {
    each: ['underline', 'lineThrough'],
    wins: true,
    when: (_, { decorations }) => !decorations || (Array.isArray(decorations) && decorations.length === 0),
  },
};

export const components = {
  text: text(),
  title: text({
    record: TitleLegacyProperties,
    rules: {
      ...rules,
      fontSize: { from: 'size', as: sizeNamed, else: 'qx-font-size-8' },
      fontWeight: { else: 'qx-font-weight-semibold' },
    },
  }),
  textView: text({
    record: TextViewLegacyProperties,
    rules: {
      ...rules,
      fontSize: { from: 'size', as: sizeNamed, else: 'qx-font-size-2' },
      fontWeight: { first: [['bold', 'qx-font-weight-semibold']], else: 'qx-font-weight-normal' },
    },
  }),
  textViewTemplate: component(
    TextViewTemplateDefinition,
    ({ text = '', provideValues, bold, hasThousandSeparator, ...properties }, { root }) => {
      const filled = useProvidedValues(text, provideValues, hasThousandSeparator);
      const fontWeight = bold ? 'qx-font-weight-semibold' : 'qx-font-weight-normal';
      return drawText(filled, { ...properties, fontWeight }, root['data-testid']);
    },
    {
      older: {
        record: TextViewTemplateLegacyProperties,
        rules: {
          fontSize: { from: 'fontSize', as: older.fontSize },
          color: { from: 'color', as: older.color },
          decorations: { each: ['underline', 'lineThrough'] },
        },
      },
    },
  ),
};

function text(form?: Older) {
  const draw = (properties: Settled<Of<typeof TextDefinition>>, { root }: Self) =>
    drawText(properties.text, properties, root['data-testid']);
  return component(TextDefinition, draw, { older: form });
}

function sizeNamed(size: string): FontSizeToken {
  return sizes.get(size) ?? 'qx-font-size-1';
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
