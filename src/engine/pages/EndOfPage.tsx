import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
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
  /**
   * The request for the next part. The spinner is visible while this is set: until the part has been added to the page,
   * or, if the request failed and will be repeated, until a repetition succeeds.
   */
  const [request, setRequest] = useState<Promise<boolean>>();
  const [retryCount, retry] = useReducer((count: number) => count + 1, 0);
  const maxOffsetTop = useMaxOffsetTop(element, page.body);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a longer page and a retry request the next part once more
  useEffect(() => {
    if (!element.current) return;
    const requestNextPart = (entries: IntersectionObserverEntry[]) => {
      if (!entries.at(-1)?.isIntersecting) return;
      const next = onNear(retry);
      setRequest(next);
      void next.then((willBeRepeated) => {
        if (!willBeRepeated) setRequest((latest) => (latest === next ? undefined : latest));
      });
    };
    // Begins to load half a screen ahead, so that the next part is there when the shopper arrives.
    const options = { root: element.current.closest('main'), rootMargin: '50%' };
    const observer = new IntersectionObserver(requestNextPart, options);
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [onNear, maxOffsetTop, retryCount]);
  return (
    <div
      ref={element}
      className={`${css.end} ${request ? '' : css.idle}`}
      data-testid={`lazyLoading_key_${page.updatePageUrl}`}
    >
      <NodeView node={page.loadMoreType ?? spinner} />
    </div>
  );
}

/** Returns the largest distance from the top that the element has had so far, in pixels. */
function useMaxOffsetTop(element: RefObject<HTMLElement | null>, body: PageScaffold['body']): number {
  const [maxOffsetTop, setMaxOffsetTop] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another body may be a longer one
  useLayoutEffect(() => setMaxOffsetTop((max) => Math.max(max, element.current?.offsetTop ?? 0)), [body]);
  return maxOffsetTop;
}
