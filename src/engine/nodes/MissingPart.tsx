import { type ReactNode, useEffect } from 'react';
import type { MissingCode } from '../../platform/code';
import { startAnew, tryAgain } from '../../platform/connectivity';
import { ownText } from '../../platform/texts/ownText';
import css from './MissingPart.module.css';

interface Props {
  readonly error: MissingCode;
  /** What is asked for again and again, unless a release has taken it away. */
  readonly coming: Promise<void> | undefined;
  readonly then: () => void;
}

/** Stands in the place of a node whose code has got lost on the way, until that comes. */
export function MissingPart({ error, coming, then }: Props): ReactNode {
  useEffect(() => {
    coming?.then(then, () => {});
  }, [coming, then]);
  return (
    <button type="button" className={css.again} onClick={error.again ? tryAgain : startAnew}>
      {ownText('offlineRetryButton')}
    </button>
  );
}
