import {
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import type { ShownPage } from '../nodes/nodeScope';
import css from './PageView.module.css';
import type { PageScaffold } from './pageScaffold';

const spinner = NodeDefinition.read({ type: 'loadingSpinner' });

/**
 * The element below the last node of a page that loads in parts. Loads the next part when the shopper comes near the
 * element.
 *
 * If the element is still near after a part has arrived, the next part is loaded only if the element has moved further
 * down. Without this check, the app would request parts forever from a backend that sends empty ones.
 */
export function EndOfPage({ page, loadNextPart }: Pick<ShownPage, 'loadNextPart'> & { page: PageScaffold }): ReactNode {
  const element = useRef<HTMLDivElement>(null);
  const { isSpinnerVisible, loadWithSpinner } = useSpinnerWhileLoading(loadNextPart);
  const { checkAgain } = useNotifyWhenNear(element, loadWithSpinner);
  useNotifyWhenPushedDown(element, page.body, checkAgain);
  return (
    <div
      ref={element}
      className={`${css.end} ${isSpinnerVisible ? '' : css.idle}`}
      data-testid={`lazyLoading_key_${page.updatePageUrl}`}
    >
      <NodeView node={page.loadMoreType ?? spinner} />
    </div>
  );
}

/** Shows a spinner while the next part loads, and also while a failed request waits for its retry. */
function useSpinnerWhileLoading(loadNextPart: ShownPage['loadNextPart']) {
  const [pendingRequest, setPendingRequest] = useState<Promise<unknown>>();
  const loadWithSpinner = async (retry: () => void) => {
    const request = loadNextPart(retry);
    setPendingRequest(request);
    const { willBeRetried } = await request;
    if (willBeRetried) return;
    // When a part is drawn, the request for the next part may have started already. `latest` is then this newer
    // request, whose spinner must stay.
    setPendingRequest((latest) => (latest === request ? undefined : latest));
  };
  return { isSpinnerVisible: pendingRequest !== undefined, loadWithSpinner };
}

/**
 * Calls `onNear` when the shopper scrolls to within half a screen of the element, early enough to load the next part.
 * `onNear` isn't called again while the element stays near, unless you call `checkAgain`. You get `checkAgain` as the
 * argument of `onNear` and as the return value of this hook.
 */
function useNotifyWhenNear(
  element: RefObject<HTMLElement | null>,
  onNear: (checkAgain: () => void) => void,
): { readonly checkAgain: () => void } {
  const observer = useRef<IntersectionObserver>(undefined);
  const checkAgain = useCallback(() => {
    if (!element.current) return;
    // Observing the element again forces a new report: an observer always reports once when it starts to observe.
    observer.current?.unobserve(element.current);
    observer.current?.observe(element.current);
  }, [element]);
  const notify = useEffectEvent(() => onNear(checkAgain));
  useEffect(() => {
    if (!element.current) return;
    const notifyIfNear = (entries: readonly IntersectionObserverEntry[]) => {
      if (entries.at(-1)?.isIntersecting) notify();
    };
    const options = { root: element.current.closest('main'), rootMargin: '50%' };
    observer.current = new IntersectionObserver(notifyIfNear, options);
    observer.current.observe(element.current);
    return () => observer.current?.disconnect();
  }, [element]);
  return { checkAgain };
}

/** Calls `onPushedDown` when new nodes in the body have moved the element further down than ever before. */
function useNotifyWhenPushedDown(
  element: RefObject<HTMLElement | null>,
  body: PageScaffold['body'],
  onPushedDown: () => void,
): void {
  const maxOffsetTop = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another body can move the element
  useLayoutEffect(() => {
    const offsetTop = element.current?.offsetTop ?? 0;
    if (offsetTop <= maxOffsetTop.current) return;
    maxOffsetTop.current = offsetTop;
    onPushedDown();
  }, [body]);
}
