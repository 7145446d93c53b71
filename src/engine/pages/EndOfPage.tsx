import { type ReactNode, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import type { ShownPage } from '../nodes/nodeScope';
import css from './PageView.module.css';
import type { PageScaffold } from './pageScaffold';

const spinner = NodeDefinition.read({ type: 'loadingSpinner' });

/**
 * Stands below the last node of a page that goes on, and tells when it comes into view. So it does when it is still there
 * after a part that has added something; below one that adds nothing it would ask without end.
 */
export function EndOfPage({ page, onSeen }: { page: PageScaffold; onSeen: ShownPage['loadMore'] }): ReactNode {
  const element = useRef<HTMLDivElement>(null);
  /** The next part, while it may still come. */
  const [coming, setComing] = useState<Promise<boolean>>();
  const [tries, askAgain] = useReducer((count: number) => count + 1, 0);
  /** How far down it has been. */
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
    // Half a screen ahead, so that the next part is there when the shopper arrives.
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
