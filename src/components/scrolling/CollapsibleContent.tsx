import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import css from './CollapsibleContent.module.css';

interface CollapsibleContentProps {
  readonly id: string;
  readonly isOpen: boolean;
  readonly durationMs: number;
  readonly children: ReactNode;
}

/**
 * Content that opens and closes below its heading. Closed content can't be focused, but its fields keep their texts.
 */
export function CollapsibleContent({ id, isOpen, durationMs, children }: CollapsibleContentProps): ReactNode {
  return (
    <div
      id={id}
      className={`${css.fold} ${cssClass({ transitionDuration: `${durationMs}ms` })}`}
      data-away={!isOpen || undefined}
    >
      <div className={css.content}>{children}</div>
    </div>
  );
}
