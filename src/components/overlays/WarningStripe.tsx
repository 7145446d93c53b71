import type { ReactNode } from 'react';
import css from './WarningStripe.module.css';

/** A row of slanted dashes above a critical question. */
export function WarningStripe(): ReactNode {
  return <div className={css.stripe} />;
}
