import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { pretendNetworkIsBack, reloadAppWhenOnline } from '../../platform/connectivity';
import type { ChunkLoadError } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { containsInput } from '../pages/loadComponents';
import { useNodeScope } from './component';
import css from './MissingPart.module.css';
import type { NodeDefinition } from './node';

interface Props {
  readonly node: NodeDefinition;
  /**
   * Why the component's code could not be loaded. Undefined during the first attempt. During this attempt the retry
   * button stays hidden, unless the shopper tries to send a form in which the component is missing.
   */
  readonly error?: ChunkLoadError;
  /**
   * Resolves when the code has been loaded by one of the automatic retries. Rejects when the server no longer has the
   * file, because a new version of the app was released.
   */
  readonly loaded?: Promise<void> | undefined;
  readonly onLoaded?: () => void;
}

/** A retry button in place of a component whose code could not be loaded. */
export function MissingPart({ node, error, loaded, onLoaded }: Props): ReactNode {
  const scope = useNodeScope();
  const button = useRef<HTMLButtonElement>(null);
  const hasInput = useMemo(() => containsInput(scope, node), [scope, node]);
  useEffect(() => {
    // If the automatic retries end without success, the button reloads the app.
    loaded?.then(onLoaded, () => {});
  }, [loaded, onLoaded]);
  // A form can't be sent without this component. If the shopper tries to send it, the hidden button appears and is focused.
  useLayoutEffect(
    () => (hasInput && button.current ? scope.form.addPlaceOfUnloadedField(button.current) : undefined),
    [hasInput, scope],
  );
  if (!error && !hasInput) return null;
  const needsNewAppVersion = error !== undefined && !error.retry;
  return (
    <button
      ref={button}
      type="button"
      className={css.again}
      hidden={!error}
      onClick={needsNewAppVersion ? reloadAppWhenOnline : pretendNetworkIsBack}
    >
      {appText('offlineRetryButton')}
    </button>
  );
}
