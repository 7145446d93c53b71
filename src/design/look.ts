import type { CSSProperties } from 'react';
import { type Token, tokenVar } from './tokens';

export type Declarations = CSSProperties & { readonly [property: `--${string}`]: string | number | undefined };

/**
 * A class name for these declarations: `look({ color: 'qx-color-neutral-100', gap: 'qx-space-2', '--size': 32 })`.
 * Names of tokens stand for their values and plain numbers for pixels, unless the property wants a bare number.
 * Equal declarations share one rule, which stays for good: values that hardly come twice, such as the place of a
 * dragged thing, belong into `style`. The rules win over those of style sheets that are as specific.
 */
export function look(declarations: Declarations): string {
  const key = JSON.stringify(declarations);
  let name = names.get(key);
  if (name === undefined) {
    name = `look-${names.size}`;
    names.set(key, name);
    addRule(name, declarations);
  }
  return name;
}

export function adoptSheet(): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  document.adoptedStyleSheets.push(sheet);
  return sheet;
}

const names = new Map<string, string>();
let sheet: CSSStyleSheet | undefined;

function addRule(name: string, declarations: Declarations): void {
  sheet ??= adoptSheet();
  const index = sheet.insertRule(`.${name} {}`, sheet.cssRules.length);
  const { style } = sheet.cssRules[index] as CSSStyleRule;
  for (const [key, value] of Object.entries(declarations)) {
    const property = key.startsWith('--') ? key : key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
    // Values may come from documents. Set one by one, they can't end the declaration that they stand in.
    if (value !== undefined) style.setProperty(property, cssValue(property, value));
  }
}

function cssValue(property: string, value: string | number): string {
  if (typeof value === 'string') return value.replace(/(?<!\S)qx-\S+/g, (token) => tokenVar(token as Token));
  return !property.startsWith('--') && CSS.supports(property, String(value)) ? String(value) : `${value}px`;
}
