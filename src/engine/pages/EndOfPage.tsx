import {
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useReducer,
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
 * Stands below the last node of a page that loads in parts, and calls `onNear` to load the next part when the shopper
 * comes near.
 *
 * If the element is still in view after a part has arrived, `onNear` is called again only if that part has moved the
 * element further down. Otherwise a backend that sends empty parts would be asked without end.
 */
export function EndOfPage({ page, onNear }: { page: PageScaffold; onNear: ShownPage['loadMore'] }): ReactNode {
  const element = useRef<HTMLDivElement>(null);
  const { isLoading, loadNextPart } = useNextPart(onNear);
  // Each new number starts another check whether the shopper is near the end of the page.
  const [check, checkAgain] = useReducer((count: number) => count + 1, 0);
  // If the request fails, the page calls `checkAgain` when the network is back.
  useNotifyWhenNear(element, check, () => loadNextPart(checkAgain));
  useNotifyWhenPushedDown(element, page.body, checkAgain);
  return (
    <div
      ref={element}
      className={`${css.end} ${isLoading ? '' : css.idle}`}
      data-testid={`lazyLoading_key_${page.updatePageUrl}`}
    >
      <NodeView node={page.loadMoreType ?? spinner} />
    </div>
  );
}

/**
 * Returns a function that requests the next part of the page, and whether the spinner is visible. The spinner stays
 * visible while a failed request waits for its retry.
 */
function useNextPart(loadMore: ShownPage['loadMore']) {
  const [pendingRequest, setPendingRequest] = useState<Promise<boolean>>();
  const loadNextPart = async (retry: () => void) => {
    const request = loadMore(retry);
    setPendingRequest(request);
    const willBeRepeated = await request;
    if (willBeRepeated) return;
    // By the time a part is drawn, the request for the next part may have started. `latest` is then that newer request,
    // whose spinner must stay.
    setPendingRequest((latest) => (latest === request ? undefined : latest));
  };
  return { isLoading: pendingRequest !== undefined, loadNextPart };
}

/**
 * Calls `onNear` when the shopper comes within half a screen of the element, so that the next part is there when they
 * arrive. While the shopper stays near the element, `onNear` is only called again if `check` has a new number.
 */
function useNotifyWhenNear(element: RefObject<HTMLElement | null>, check: number, onNear: () => void): void {
  const notify = useEffectEvent(onNear);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer checks the distance again
  useEffect(() => {
    if (!element.current) return;
    const notifyIfNear = (entries: readonly IntersectionObserverEntry[]) => {
      if (entries.at(-1)?.isIntersecting) notify();
    };
    const options = { root: element.current.closest('main'), rootMargin: '50%' };
    const observer = new IntersectionObserver(notifyIfNear, options);
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, check]);
}

/** Calls `onPushedDown` when a longer body has moved the element further down than ever before. */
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
