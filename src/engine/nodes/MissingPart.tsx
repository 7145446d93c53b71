import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { reloadAppWhenOnline, retryFailedRequests } from '../../platform/connectivity';
import type { ChunkLoadError } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { containsInput } from '../pages/loadComponents';
import { useNodeScope } from './component';
import css from './MissingPart.module.css';
import type { NodeDefinition } from './node';

interface Props {
  readonly node: NodeDefinition;
  /** None while it may still come at the first try. Then it shows only when the shopper needs what they fill in there. */
  readonly error?: ChunkLoadError;
  /** What is asked for again and again, unless a release has taken it away. */
  readonly loaded?: Promise<void> | undefined;
  readonly onLoaded?: () => void;
}

/** Stands in the place of a node whose code has got lost on the way, until that comes. */
export function MissingPart({ node, error, loaded, onLoaded }: Props): ReactNode {
  const scope = useNodeScope();
  const place = useRef<HTMLButtonElement>(null);
  const isField = useMemo(() => containsInput(scope, node), [scope, node]);
  useEffect(() => {
    loaded?.then(onLoaded, () => {});
  }, [loaded, onLoaded]);
  useLayoutEffect(
    () => (isField && place.current ? scope.form.addMissingField(place.current) : undefined),
    [isField, scope],
  );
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
