import { createContext } from 'react';
import { toText } from '../../engine/nodes/convert';
import type { JsonMap } from '../../records/kinds';
import type { Of } from '../../records/record';
import type { ProvideValueRule } from './definitions';

/** What the nearest "productProvider" and "productsProvider" around a component hold. They put it here. */
export interface ProvidedData {
  readonly productProvider?: JsonMap;
  readonly productsProvider?: JsonMap;
}

export const ProvidedDataContext = createContext<ProvidedData>({});

/** Puts provided values in the place of "{{their names}}". Where nobody provides one, nothing is left behind. */
export function fillValues(
  text: string,
  rules: readonly Of<typeof ProvideValueRule>[],
  data: ProvidedData,
  hasThousandSeparator = false,
): string {
  const missing: string[] = [];
  let filled = text;
  for (const { widgetAttribute, provider, field, fieldType, replace } of rules) {
    if (widgetAttribute !== 'text' || !isProvider(provider)) continue;
    const value = converted(data[provider]?.[field], fieldType);
    if (value === undefined) missing.push(replace);
    else filled = put(filled, replace, hasThousandSeparator ? grouped(value) : toText(value));
  }
  return missing.reduce((rest, name) => put(rest, name, ''), filled);
}

function put(text: string, name: string, value: string): string {
  return text.replaceAll(`{{${name}}}`, () => value);
}

function isProvider(name: string): name is keyof ProvidedData {
  return name === 'productProvider' || name === 'productsProvider';
}

function converted(value: unknown, fieldType: string | undefined): unknown {
  if (value === undefined || value === null) return undefined;
  if (fieldType === 'string') return toText(value);
  return fieldType === 'int' ? toNumber(value) : value;
}

function toNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value;
  return typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : undefined;
}

function grouped(value: unknown): string {
  const number = toNumber(value);
  if (number === undefined) return toText(value);
  thousands ??= new Intl.NumberFormat('de', { maximumFractionDigits: 3 });
  return thousands.format(number);
}

/** Points are written the German way in every language. Making this takes as long as the rest of the app's start. */
let thousands: Intl.NumberFormat | undefined;
