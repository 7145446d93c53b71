import { ThemeDocument } from '../design/themeDocument';
import { tokenToCamelCase } from '../design/tokens';
import { tokenValues } from '../design/tokenValues';
import { isMap, type JsonMap } from '../records/codecs';
import { ReadError } from '../records/errors';
import { quoteShortened } from './adviceOnUnreadableResponses';

const tokenNames = new Set(Object.values(tokenValues).flatMap((family) => Object.keys(family).map(tokenToCamelCase)));

export function findThemeMistakes(theme: JsonMap): readonly string[] {
  return [...findUnknownTokens(theme), ...explainInvalidTheme(theme)];
}

/** Finds unknown tokens. In themes, the names of tokens look like "qxSpace4". */
function findUnknownTokens(theme: JsonMap): readonly string[] {
  const namesIn = (value: unknown): string[] =>
    isMap(value)
      ? Object.entries(value).flatMap(([key, inner]) => (isMap(inner) ? [key, ...namesIn(inner)] : key))
      : [];
  const unknownNames = namesIn(theme.tokens).filter((name) => /^qx/.test(name) && !tokenNames.has(name));
  return unknownNames.map((name) => `theme "${theme.name}": There is no token "${name}".`);
}

/**
 * Explains why a theme can't be used. A single invalid value is enough: the app then ignores the whole theme, because
 * half a theme would look worse than none.
 */
function explainInvalidTheme(theme: JsonMap): readonly string[] {
  try {
    ThemeDocument.read(theme);
    return [];
  } catch (error) {
    if (!(error instanceof ReadError)) throw error;
    const value = findValueAtPath(theme, error.path);
    const invalidValue = value === undefined ? '' : `${error.path} is ${quoteShortened(value)}. `;
    return [`theme "${theme.name}" can't be used: ${invalidValue}${error.message}`];
  }
}

/** Returns the value at a path such as "tokens.modes.dark", or undefined if there is none. */
function findValueAtPath(map: JsonMap, path: string): unknown {
  let value: unknown = map;
  for (const key of path.split('.')) value = (value as JsonMap | null | undefined)?.[key];
  return value;
}
