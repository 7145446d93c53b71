import type { CSSProperties } from 'react';
import { longest } from './letterSize';
import { type Token, tokenVar } from './tokens';

export type Declarations = CSSProperties & { readonly [property: `--${string}`]: string | number | undefined };

/**
 * A class name for these declarations: `look({ color: 'qx-color-neutral-100', gap: 'qx-space-2', '--size': 32 })`.
 * Names of tokens stand for their values and plain numbers for pixels, unless the property wants a bare number.
 * Equal declarations share one rule, which stays for good: values that hardly come twice, such as the place of a
 * dragged thing, belong into `style`. The rules win over those of style sheets that are as specific.
 */
export function look(declarations: Declarations): string {
  let place = start;
  for (const property in declarations) {
    const value = declarations[property as keyof Declarations] as string | number | undefined;
    if (value !== undefined) place = next(next(place, property), value);
  }
  place.name ??= addRule(declarations);
  return place.name;
}

export function adoptSheet(): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  document.adoptedStyleSheets.push(sheet);
  return sheet;
}

/**
 * Equal declarations lead to the same place, property by property and value by value. Every component asks several
 * times, and joining all into one text to look that up would take eight times as long.
 */
interface Place extends Map<string | number, Place> {
  name?: string;
}

const start: Place = new Map();

function next(place: Place, step: string | number): Place {
  let found = place.get(step);
  if (!found) {
    found = new Map();
    place.set(step, found);
  }
  return found;
}

let sheet: CSSStyleSheet | undefined;

function addRule(declarations: Declarations): string {
  sheet ??= adoptSheet();
  const index = sheet.cssRules.length;
  const name = `look-${index}`;
  sheet.insertRule(`.${name} {}`, index);
  const { style } = sheet.cssRules[index] as CSSStyleRule;
  for (const [key, value] of Object.entries(declarations)) {
    const property = key.startsWith('--') ? key : key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
    // Values may come from documents. Set one by one, they can't end the declaration that they stand in.
    if (value !== undefined) style.setProperty(property, cssValue(property, value));
  }
  return name;
}

function cssValue(property: string, value: string | number): string {
  if (typeof value === 'string') {
    return value
      .replace(/(?<!\S)qx-\S+/g, (token) => tokenVar(token as Token))
      .replace(/(?<![^\s(,])[\d.]+(e[+-]?\d+)?px/gi, (length) =>
        Number.parseFloat(length) > longest ? `${longest}px` : length,
      );
  }
  return !property.startsWith('--') && CSS.supports(property, String(value))
    ? String(value)
    : `${Math.min(value, longest)}px`;
}
