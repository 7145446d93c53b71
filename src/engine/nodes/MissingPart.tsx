import { type ReactNode, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { dispatchOnlineEventToRetryRequests, reloadAppOnceItCanLoad } from '../../platform/connectivity';
import type { ChunkLoadError } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { doesDocumentPartContainInput } from '../pages/loadComponents';
import { useNodeScope } from './component';
import css from './MissingPart.module.css';
import type { NodeDefinition } from './node';

/** Takes the place of a component during the first attempt to load its code. */
export function LoadingPart({ node }: Pick<RetryButtonProps, 'node'>): ReactNode {
  const scope = useNodeScope();
  const isInput = useMemo(() => doesDocumentPartContainInput(scope, node), [scope, node]);
  // While the code of an input is loading, a hidden retry button takes its place. The button becomes visible if the
  // shopper tries to send a form that needs this input.
  return isInput ? <RetryButton node={node} hidden onTap={dispatchOnlineEventToRetryRequests} /> : null;
}

interface MissingPartProps {
  readonly node: NodeDefinition;
  /** Why the component's code could not be loaded. */
  readonly error: ChunkLoadError;
  /** Resolves when an automatic retry has loaded the code. Rejects when all retries have failed. */
  readonly loaded: Promise<void> | undefined;
  readonly onLoaded: () => void;
}

/** Shows a retry button in place of a component whose code could not be loaded, until an automatic retry succeeds. */
export function MissingPart({ node, error, loaded, onLoaded }: MissingPartProps): ReactNode {
  useEffect(() => {
    // If all retries fail, the retry button stays visible.
    loaded?.then(onLoaded, () => {});
  }, [loaded, onLoaded]);
  // If the error has no `retry`, the file with the component's code no longer exists, because a new version of the app
  // was released. Then the app must be reloaded to get the new version.
  return <RetryButton node={node} onTap={error.retry ? dispatchOnlineEventToRetryRequests : reloadAppOnceItCanLoad} />;
}

interface RetryButtonProps {
  /** The node whose component isn't loaded. */
  readonly node: NodeDefinition;
  readonly hidden?: boolean;
  readonly onTap: () => void;
}

function RetryButton({ node, hidden = false, onTap }: RetryButtonProps): ReactNode {
  const scope = useNodeScope();
  const button = useRef<HTMLButtonElement>(null);
  // This button may stand in for an input whose code hasn't been loaded. If so, register the button with the form as an
  // unloaded field. The form then can't be sent, and an attempt to send it brings this button into view.
  useLayoutEffect(() => {
    const isInput = doesDocumentPartContainInput(scope, node);
    return isInput && button.current ? scope.form.addUnloadedField(button.current) : undefined;
  }, [scope, node]);
  return (
    <button ref={button} type="button" className={css.again} hidden={hidden} onClick={onTap}>
      {appText('offlineRetryButton')}
    </button>
  );
}
