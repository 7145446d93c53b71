import { type ReactNode, useEffect, useRef } from 'react';
import { NodeView } from '../nodes/NodeView';
import { NodeDefinition } from '../nodes/node';
import css from './PageView.module.css';
import type { PageScaffold } from './scaffold';

const spinner = NodeDefinition.read({ type: 'loadingSpinner' });

/** After so many milliseconds the next part is asked for again, in case the network has failed. */
const patience = 10_000;

/** Stands below the last node of a page that goes on, and tells when it comes into view and as long as it stays there. */
export function EndOfPage({ page, onSeen }: { page: PageScaffold; onSeen: () => void }): ReactNode {
  const { body } = page;
  const element = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: below another body it counts as seen anew
  useEffect(() => {
    const end = element.current;
    if (!end) return;
    let timer: ReturnType<typeof setInterval> | undefined;
    const watch = (entries: IntersectionObserverEntry[]) => {
      clearInterval(timer);
      if (!entries.at(-1)?.isIntersecting) return;
      onSeen();
      timer = setInterval(onSeen, patience);
    };
    // Half a screen ahead, so that the next part is there when the shopper arrives.
    const observer = new IntersectionObserver(watch, { root: end.closest('main'), rootMargin: '50%' });
    observer.observe(end);
    return () => {
      observer.disconnect();
      clearInterval(timer);
    };
  }, [onSeen, body]);
  return (
    <div ref={element} className={css.end} data-testid={`lazyLoading_key_${page.updatePageUrl}`}>
      <NodeView node={page.loadMoreType ?? spinner} />
    </div>
  );
}
