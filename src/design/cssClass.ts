import type { CSSProperties } from 'react';
import { maxLengthPx } from './fontScale';
import { cssVar, type Token } from './tokens';

export type CssDeclarations = CSSProperties & { readonly [property: `--${string}`]: string | number | undefined };

/**
 * Returns a class for CSS declarations: `cssClass({ color: 'qx-color-neutral-100', gap: 'qx-space-2', '--size': 32 })`.
 * A token's name stands for its value. A number stands for pixels, unless the property takes plain numbers.
 * Equal declarations share one CSS rule, which is never removed. Values that change all the time, such as the position
 * of a dragged element, therefore belong in `style`. The rules override those of style sheets with the same
 * specificity.
 */
export function cssClass(declarations: CssDeclarations): string {
  let rule = ruleTree;
  for (const property in declarations) {
    const value = declarations[property as keyof CssDeclarations] as string | number | undefined;
    if (value !== undefined) rule = findOrCreateChild(findOrCreateChild(rule, property), value);
  }
  rule.name ??= addRule(declarations);
  return rule.name;
}

export function addStyleSheet(): CSSStyleSheet {
  const sheet = new CSSStyleSheet();
  document.adoptedStyleSheets.push(sheet);
  return sheet;
}

/**
 * A node in the tree of CSS rules. Each property and each value is a step down the tree, so equal declarations end at
 * the same node. Components look up their classes at each render, and joining all declarations into one text for the
 * lookup would take eight times as long.
 */
interface RuleNode extends Map<string | number, RuleNode> {
  name?: string;
}

const ruleTree: RuleNode = new Map();

function findOrCreateChild(parent: RuleNode, key: string | number): RuleNode {
  let child = parent.get(key);
  if (!child) {
    child = new Map();
    parent.set(key, child);
  }
  return child;
}

let sheet: CSSStyleSheet | undefined;

function addRule(declarations: CssDeclarations): string {
  sheet ??= addStyleSheet();
  const index = sheet.cssRules.length;
  const name = `look-${index}`;
  sheet.insertRule(`.${name} {}`, index);
  const { style } = sheet.cssRules[index] as CSSStyleRule;
  for (const [key, value] of Object.entries(declarations)) {
    const property = key.startsWith('--') ? key : key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
    // Values can come from a document, so they aren't trusted. Don't build the rule from strings: a value such as "red;
    // display: none" would then add a second declaration. `setProperty` ignores such a value.
    if (value !== undefined) style.setProperty(property, cssValue(property, value));
  }
  return name;
}

function cssValue(property: string, value: string | number): string {
  if (typeof value === 'string') return limitPixelLengths(replaceTokensWithCssVars(value));
  const isPlainNumber = !property.startsWith('--') && CSS.supports(property, String(value));
  return isPlainNumber ? String(value) : `${Math.min(value, maxLengthPx)}px`;
}

function replaceTokensWithCssVars(value: string): string {
  return value.replace(/(?<!\S)qx-\S+/g, (token) => cssVar(token as Token));
}

function limitPixelLengths(value: string): string {
  return value.replace(/(?<![^\s(,])[\d.]+(e[+-]?\d+)?px/gi, (length) =>
    Number.parseFloat(length) > maxLengthPx ? `${maxLengthPx}px` : length,
  );
}
