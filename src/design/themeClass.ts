import { rem } from './letterSize';
import { adoptSheet } from './look';
import type { PTokens, ThemeMode } from './tokenSet';
import { type Family, tokenValues } from './tokenValues';
import { cssColor, cssShadow } from './values';

/**
 * A class that gives its element every design token as a custom property: `--qx-space-4: 16px`. The colours are those
 * of the mode, or the default ones, which are light.
 */
export function themeClass(tokens: PTokens, mode: ThemeMode): string {
  const rule = declarations(tokens, mode);
  let name = names.get(rule);
  if (name === undefined) {
    name = `theme-${names.size}`;
    names.set(rule, name);
    sheet ??= adoptSheet();
    sheet.insertRule(`.${name} {${rule}}`);
  }
  return name;
}

const names = new Map<string, string>();
let sheet: CSSStyleSheet | undefined;

function declarations(tokens: PTokens, mode: ThemeMode): string {
  const changes: Record<Family, Readonly<Record<string, unknown>>> = {
    ...tokens.typography,
    opacity: tokens.opacity,
    space: tokens.spacing,
    border: tokens.border,
    radius: tokens.cornerRadius,
    elevation: tokens.elevation,
    color: tokens.modes[mode] ?? {},
  };
  // What names no colour of its own, an icon say, has that of texts.
  let text = `color:var(--qx-color-interface-label-primary);color-scheme:${mode === 'dark' ? 'dark' : 'light'};`;
  for (const family of Object.keys(tokenValues) as Family[]) {
    const css = cssValues[family] as (value: unknown) => string;
    for (const [token, value] of Object.entries(tokenValues[family])) {
      text += `--${token}:${css(changes[family][token] ?? value)};`;
    }
  }
  return text;
}

const cssValues = {
  opacity: String,
  space: pixels,
  border: pixels,
  radius: pixels,
  // A theme may name any font. Written as JSON, the name can't end its declaration.
  fontFamily: (name: string) => `${JSON.stringify(name)}, ${JSON.stringify(`${name} Fallback`)}, system-ui, sans-serif`,
  fontSize: rem,
  fontWeight: (weight: string) => weight.slice(1),
  lineHeight: rem,
  elevation: cssShadow,
  color: cssColor,
};

function pixels(length: number): string {
  return `${length}px`;
}
