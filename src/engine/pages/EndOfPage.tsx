import { type ReactNode, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import type { ShownPage } from '../nodes/nodeScope';
import css from './PageView.module.css';
import type { PageScaffold } from './pageScaffold';

const spinner = NodeDefinition.read({ type: 'loadingSpinner' });

/**
 * Stands below the last node of a page that loads in parts, and calls `onSeen` to load the next part when the shopper
 * comes near.
 *
 * If the element is still in view after a part has arrived, `onSeen` is called again only if that part has moved the
 * element further down. Otherwise a backend that sends empty parts would be asked without end.
 */
export function EndOfPage({ page, onSeen }: { page: PageScaffold; onSeen: ShownPage['loadMore'] }): ReactNode {
  const element = useRef<HTMLDivElement>(null);
  /**
   * The request for the next part, until its response has been added. If the request will be repeated, this stays set,
   * too.
   */
  const [coming, setComing] = useState<Promise<boolean>>();
  const [tries, askAgain] = useReducer((count: number) => count + 1, 0);
  /** The largest distance from the top that the element has had so far, in pixels. */
  const [lowest, setLowest] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another body may be a longer one
  useLayoutEffect(() => setLowest((place) => Math.max(place, element.current?.offsetTop ?? 0)), [page.body]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: further down it counts as seen anew
  useEffect(() => {
    const end = element.current;
    if (!end) return;
    const watch = (entries: IntersectionObserverEntry[]) => {
      if (!entries.at(-1)?.isIntersecting) return;
      const part = onSeen(askAgain);
      setComing(part);
      void part.then((stillComes) => {
        if (!stillComes) setComing((latest) => (latest === part ? undefined : latest));
      });
    };
    // Begins to load half a screen ahead, so that the next part is there when the shopper arrives.
    const observer = new IntersectionObserver(watch, { root: end.closest('main'), rootMargin: '50%' });
    observer.observe(end);
    return () => observer.disconnect();
  }, [onSeen, lowest, tries]);
  return (
    <div
      ref={element}
      className={`${css.end} ${coming ? '' : css.idle}`}
      data-testid={`lazyLoading_key_${page.updatePageUrl}`}
    >
      <NodeView node={page.loadMoreType ?? spinner} />
    </div>
  );
}
