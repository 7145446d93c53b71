/*
 * Holds what the flat and the outline button share for reading older documents: the older fields,
 * the keys that mark them, and the rules that turn them into current properties. A separate
 * function redirects round buttons to another component.
 */
import { action } from '../../engine/actions/records';
import type { OtherComponent } from '../../engine/nodes/componentRegistry';
import type { OlderFieldRule } from '../../engine/nodes/readWithOlderForm';
import { boolean, type JsonMap, real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder, LegacyIconProperties } from '../convertOlder';

/**
 * `FlatButtonLegacyProperties` spreads these fields, so a change here affects both buttons.
 */
export const OutlineButtonLegacyProperties = record('OutlineButtonLegacyProperties', {
  text: text(),
  size: text(),
  prefixIcon: nested(LegacyIconProperties)(),
  icon: nested(LegacyIconProperties)(),
  circle: boolean(),
  bold: boolean(),
  align: text(),
  color: text(),
  verticalPadding: real(),
  horizontalPadding: real(),
  height: real(),
  width: real(),
  action: action(),
  semanticLabel: text(),
});

export const FlatButtonLegacyProperties = record('FlatButtonLegacyProperties', {
  ...OutlineButtonLegacyProperties.fields,
  backgroundColor: text(),
  dropShadow: boolean(),
});

/** Properties that only buttons of older documents have. */
export const olderButtonKeys = [
  'prefixIcon',
  'icon',
  'color',
  'circle',
  'align',
  'height',
  'width',
  'action',
  'horizontalPadding',
  'verticalPadding',
  'bold',
];

/**
 * Keys are target properties, with a dot for nested ones. A `prefixIcon` gives `iconType`
 * `leading`, an `icon` gives `trailing`. A `width` of 1000 gives `shrinkWrapText: true`, 1001
 * gives `false`. One older `color` sets both label and icon.
 */
export const olderButtonRules: Readonly<Record<string, OlderFieldRule>> = {
  iconType: {
    valueByKey: [
      ['prefixIcon', 'leading'],
      ['icon', 'trailing'],
    ],
  },
  onTap: { from: 'action' },
  icon: { from: ['prefixIcon', 'icon'], as: convertOlder.icon },
  shrinkWrapText: { from: 'width', as: (width: number) => width <= 1000 },
  'styleOverrides.fontColor': { from: 'color', as: convertOlder.color },
  'styleOverrides.iconColor': { from: 'color', as: convertOlder.color },
};

/** Older documents describe an icon button as a normal button with the parameter `circle: true`. */
export function toIconButtonIfCircleIsSet(parameters: JsonMap, variant: string): OtherComponent | undefined {
  // Comparing as text accepts both `true` and `'true'`; a missing `circle` becomes `'undefined'`
  // and doesn't match. `variant` comes last, so it replaces one in the document.
  return String(parameters.circle) === 'true'
    ? { type: 'iconButton', parameters: { ...parameters, variant } }
    : undefined;
}
