import type { ReactNode } from 'react';
import css from './DecorativeWarningStripe.module.css';

/** A row of slanted dashes, which warns that the question below has serious consequences. */
export function DecorativeWarningStripe(): ReactNode {
  return <div className={css.stripe} />;
}
