/*
 * Draws the token page from the same values and icon names that the app's own modules export.
 * Before drawing, it turns the default styles of the theme around, from style to token into token
 * to styles, so that each colour can name its users. Tokens of other families show just their
 * names and value.
 */
import type { ReactNode } from 'react';
import { Icon } from '../src/components/pictures/Icon';
import { pavoIcons } from '../src/design/pavoIcons';
import { ThemeStyles } from '../src/design/themeStyles';
import { type Token, tokenToCamelCase } from '../src/design/tokens';
import { tokenValues } from '../src/design/tokenValues';
import { recordTypeOf } from '../src/records/record';
import css from './Properties.module.css';

/** Lists the design tokens: names that documents use for colors, sizes and spaces. */
export function DesignTokensPage(): ReactNode {
  // Built anew at each render, from the defaults alone. A theme that gives a token another value
  // doesn't change which styles are listed.
  const stylesByToken = findStylesByToken();
  // Colour samples read the CSS variable named after the token, so they show the value in force on
  // the page, while the text beside them comes from `tokenValues`. A value that is an object has
  // no short text, so its place stays empty.
  return (
    <>
      <title>Tokens – Components</title>
      <h1>Tokens</h1>
      <p>
        A token is a name for a colour, a size or a space. Pages write a token as <code>qx-space-4</code>. A{' '}
        <a href="/gallery/themes">theme</a> can give the token another value, and writes it as <code>qxSpace4</code>.
        Below each colour, you see the styles that use this colour by default. The names of <a href="#icons">icons</a>{' '}
        are at the end.
      </p>
      {Object.entries(tokenValues).map(([family, values]) => (
        <section key={family} id={family} className={css.table}>
          <h2>{family}</h2>
          <ul className={css.tokens}>
            {Object.entries(values).map(([token, value]) => (
              <li key={token}>
                {family === 'color' && <i style={{ background: `var(--${token})` }} />}
                <div>
                  <code>{token}</code>
                  <code>{tokenToCamelCase(token)}</code>
                  {family === 'color' && <p>{stylesByToken.get(token)?.join(', ')}</p>}
                </div>
                <span>{typeof value === 'object' ? '' : String(value)}</span>
              </li>
            ))}
          </ul>
        </section>
      ))}
      <section id="icons" className={css.table}>
        <h2>icons</h2>
        <ul className={css.tokens}>
          {pavoIcons.map((name) => (
            <li key={name}>
              <Icon name={name} />
              <div>
                <code>{name}</code>
              </div>
            </li>
          ))}
        </ul>
      </section>
    </>
  );
}

/** Maps each color token to the styles that use it by default, such as "button.backgroundPrimary". */
function findStylesByToken(): ReadonlyMap<string, readonly string[]> {
  const styles = new Map<string, string[]>();
  for (const [component, field] of Object.entries(ThemeStyles.fields)) {
    // Reading an empty style fills in all defaults.
    const defaultStyle = field.codec.read({}) as object;
    // A default style without a record type counts as having no fields and adds nothing to the
    // map.
    for (const name of Object.keys(recordTypeOf(defaultStyle)?.fields ?? {})) {
      const token = Reflect.get(defaultStyle, name) as Token;
      // Builds a new list with the style at its end, so styles keep the order of the theme's
      // fields. If `button.text` and then `tile.text` had the same default, its entry would grow
      // from one name to `['button.text', 'tile.text']`.
      styles.set(token, [...(styles.get(token) ?? []), `${component}.${name}`]);
    }
  }
  // A token that no style uses by default has no entry, which is why the page reads the map with
  // `?.` and then shows an empty paragraph.
  return styles;
}
