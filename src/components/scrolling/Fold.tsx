import type { ReactNode } from 'react';
import { look } from '../../design/look';
import css from './Fold.module.css';

interface FoldProps {
  readonly id: string;
  readonly isOpen: boolean;
  readonly milliseconds: number;
  readonly children: ReactNode;
}

/** Content that opens and closes below its heading. Closed it can't be reached, but keeps what was entered. */
export function Fold({ id, isOpen, milliseconds, children }: FoldProps): ReactNode {
  return (
    <div
      id={id}
      className={`${css.fold} ${look({ transitionDuration: `${milliseconds}ms` })}`}
      data-away={!isOpen || undefined}
    >
      <div className={css.content}>{children}</div>
    </div>
  );
}
