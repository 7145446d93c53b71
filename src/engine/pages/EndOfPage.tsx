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
  /**
   * The request for the next part. The spinner is visible while this is set: until the part has been added to the page,
   * or, if the request failed and will be repeated, until a repetition succeeds.
   */
  const [request, setRequest] = useState<Promise<boolean>>();
  /** Each new number makes the observer check again whether the element is near the visible part of the page. */
  const [checkNumber, checkAgain] = useReducer((count: number) => count + 1, 0);
  useNotifyWhenPushedDown(element, page.body, checkAgain);
  const requestNextPart = useEffectEvent(() => {
    const next = onNear(checkAgain);
    setRequest(next);
    void next.then((willBeRepeated) => {
      if (!willBeRepeated) setRequest((latest) => (latest === next ? undefined : latest));
    });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new observer reports at once whether the element is near
  useEffect(
    () => (element.current ? notifyWhenNear(element.current, () => requestNextPart()) : undefined),
    [checkNumber],
  );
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

/**
 * Calls `onNear` when the shopper is within half a screen of the element, so that the next part is there when they
 * arrive. Returns a function that ends this.
 */
function notifyWhenNear(element: Element, onNear: () => void): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      if (entries.at(-1)?.isIntersecting) onNear();
    },
    { root: element.closest('main'), rootMargin: '50%' },
  );
  observer.observe(element);
  return () => observer.disconnect();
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
