import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { reloadAppWhenOnline, retryFailedRequests } from '../../platform/connectivity';
import type { ChunkLoadError } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { isFilledIn } from '../pages/loadComponents';
import { useNodeScope } from './component';
import css from './MissingPart.module.css';
import type { NodeDefinition } from './node';

interface Props {
  readonly node: NodeDefinition;
  /** None while it may still come at the first try. Then it shows only when the shopper needs what they fill in there. */
  readonly error?: ChunkLoadError;
  /** What is asked for again and again, unless a release has taken it away. */
  readonly coming?: Promise<void> | undefined;
  readonly then?: () => void;
}

/** Stands in the place of a node whose code has got lost on the way, until that comes. */
export function MissingPart({ node, error, coming, then }: Props): ReactNode {
  const scope = useNodeScope();
  const place = useRef<HTMLButtonElement>(null);
  const isField = useMemo(() => isFilledIn(scope, node), [scope, node]);
  useEffect(() => {
    coming?.then(then, () => {});
  }, [coming, then]);
  useLayoutEffect(() => (isField && place.current ? scope.form.miss(place.current) : undefined), [isField, scope]);
  if (!error && !isField) return null;
  return (
    <button
      ref={place}
      type="button"
      className={css.again}
      hidden={!error}
      onClick={error && !error.retry ? reloadAppWhenOnline : retryFailedRequests}
    >
      {appText('offlineRetryButton')}
    </button>
  );
}
