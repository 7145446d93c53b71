import type { ReactNode } from 'react';
import css from './CriticalStripe.module.css';

/** A row of slanted dashes over what is critical. */
export function CriticalStripe(): ReactNode {
  return <div className={css.stripe} />;
}
