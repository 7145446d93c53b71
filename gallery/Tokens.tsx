/*
 * Lists the design tokens straight from `tokenValues`, one section per family, so a new token
 * shows up without a change here.
 */
import type { ReactNode } from 'react';
import { tokenValues } from '../src/design/tokenValues';
import css from './Properties.module.css';

/** The names that stand for colours, sizes and spaces in documents. */
export function Tokens(): ReactNode {
  // A colour's swatch reads the CSS variable named after its token, so it shows what the page's
  // styles define. Other families print the value from `tokenValues`, and a value that is an
  // object prints nothing.
  return (
    <>
      <title>tokens – Components</title>
      <h1>tokens</h1>
      <p>
        Documents name colours, sizes and spaces by these tokens, and the theme gives each its value. Themes may give
        others than the ones here.
      </p>
      {Object.entries(tokenValues).map(([family, values]) => (
        <section key={family} id={family} className={css.table}>
          <h2>{family}</h2>
          <ul className={css.tokens}>
            {Object.entries(values).map(([token, value]) => (
              <li key={token}>
                {family === 'color' && <i style={{ background: `var(--${token})` }} />}
                <code>{token}</code>
                {family !== 'color' && <span>{typeof value === 'object' ? '' : String(value)}</span>}
              </li>
            ))}
          </ul>
        </section>
      ))}
    </>
  );
}
