import type { ReactNode } from 'react';
import css from './DecorativeWarningStripe.module.css';

/** A row of slanted dashes above a critical question. */
export function DecorativeWarningStripe(): ReactNode {
  return <div className={css.stripe} />;
}
