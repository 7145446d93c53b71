import type { ReactNode } from 'react';
import css from './WarningStripe.module.css';

/** A row of slanted dashes over what is critical. */
export function WarningStripe(): ReactNode {
  return <div className={css.stripe} />;
}
