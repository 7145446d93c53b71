import { createContext, use, useCallback, useSyncExternalStore } from 'react';
import { toReadableTextOrEmpty } from '../../engine/nodes/convert';
import { combineCleanups, type Listener } from '../../engine/state/listeners';
import { type JsonMap, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';

/** A rule that replaces a placeholder in a text, such as {{amount}}, with the value of a field. */
export const ProvideValueRule = record('ProvideValueRule', {
  /** The field whose value is inserted, such as "quantity". */
  field: required(text()),
  /** Must be "text". Otherwise the rule is ignored. */
  widgetAttribute: required(text()),
  /** The name of the placeholder to replace, without braces: "amount" for {{amount}}. */
  replace: required(text()),
  /**
   * The component around the text that provides the value: "productProvider" or "productsProvider". With any other
   * name, this whole rule is ignored.
   */
  provider: required(text()),
  /** The type of the value. With "int", a text that isn't a whole number, such as "many", isn't shown. */
  fieldType: text(),
});

/** The nearest "productProvider" and "productsProvider" around a component. */
export interface Providers {
  readonly productProvider?: ValueProvider;
  readonly productsProvider?: ValueProvider;
}

/** Provides values that texts on the page can show, such as the amount of a product. */
interface ValueProvider {
  readonly current: () => JsonMap;
  readonly subscribe: (listener: Listener) => () => void;
  /**
   * Adds values that the shopper has entered elsewhere to the values of this provider. Example: the shopper closes a
   * tray after typing a text in it.
   */
  mergeValues?(values: JsonMap): void;
}

export const ProvidersContext = createContext<Providers>({});

/**
 * Returns a value of the "productProvider" around the component. The component is rendered again when the value
 * changes.
 */
export function useProductValue(key: string): unknown {
  const { productProvider } = use(ProvidersContext);
  return useSyncExternalStore(productProvider?.subscribe ?? subscribeToNothing, () => productProvider?.current()[key]);
}

/**
 * Replaces placeholders such as "{{amount}}" with provided values. The component is rendered again when a value
 * changes.
 */
export function useTextWithProvidedValues(
  text: string,
  rules: PlaceholderRules,
  hasThousandSeparator: boolean,
): string {
  const { productProvider, productsProvider } = use(ProvidersContext);
  const subscribe = useCallback(
    (listener: Listener) =>
      combineCleanups([productProvider?.subscribe(listener), productsProvider?.subscribe(listener)]),
    [productProvider, productsProvider],
  );
  return useSyncExternalStore(subscribe, () =>
    fillOrRemovePlaceholders(
      text,
      rules,
      { productProvider: productProvider?.current(), productsProvider: productsProvider?.current() },
      hasThousandSeparator,
    ),
  );
}

function subscribeToNothing(): () => void {
  return () => {};
}

type PlaceholderRules = readonly RecordOf<typeof ProvideValueRule>[];

type ProvidedData = { readonly [name in keyof Providers]: JsonMap | undefined };

/** Replaces each placeholder with its value. A placeholder without a value disappears. */
export function fillOrRemovePlaceholders(
  text: string,
  rules: PlaceholderRules,
  data: ProvidedData,
  hasThousandSeparator = false,
): string {
  const placeholders = rules.flatMap(({ widgetAttribute, provider, field, fieldType, replace: name }) => {
    if (widgetAttribute !== 'text' || !isProvider(provider)) return [];
    return { name, value: convertValue(data[provider]?.[field], fieldType) };
  });
  const format = hasThousandSeparator ? formatThousands : toReadableTextOrEmpty;
  // Several rules can fill the same placeholder, and some of them may have no value. So fill in all values first, and
  // only then remove the placeholders that are left.
  const withValue = placeholders.filter(({ value }) => value !== undefined);
  const withoutValue = placeholders.filter(({ value }) => value === undefined);
  let filledText = text;
  for (const { name, value } of withValue) filledText = replacePlaceholder(filledText, name, format(value));
  for (const { name } of withoutValue) filledText = replacePlaceholder(filledText, name, '');
  return filledText;
}

function replacePlaceholder(text: string, name: string, value: string): string {
  return text.replaceAll(`{{${name}}}`, () => value);
}

function isProvider(name: string): name is keyof ProvidedData {
  return name === 'productProvider' || name === 'productsProvider';
}

function convertValue(value: unknown, fieldType: string | undefined): unknown {
  if (value === undefined || value === null) return undefined;
  if (fieldType === 'string') return toReadableTextOrEmpty(value);
  return fieldType === 'int' ? toNumber(value) : value;
}

function toNumber(value: unknown): number | undefined {
  if (typeof value === 'number') return value;
  return typeof value === 'string' && /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : undefined;
}

function formatThousands(value: unknown): string {
  const number = toNumber(value);
  if (number === undefined) return toReadableTextOrEmpty(value);
  thousandsFormat ??= new Intl.NumberFormat('de', { maximumFractionDigits: 3 });
  return thousandsFormat.format(number);
}

/**
 * Formats numbers with a point between the thousands (1.234), whatever the language of the app is. The formatter is
 * created when a text first needs it, because creating it takes as long as the rest of the app's start.
 */
let thousandsFormat: Intl.NumberFormat | undefined;
