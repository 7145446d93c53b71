import { use, useEffect, useEffectEvent, useReducer, useRef } from 'react';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header, node } from '../../engine/nodes/node';
import { PageVersionContext } from '../../engine/pages/pageVersion';
import { runAsAutomaticAction } from '../../engine/state/causeChain';
import { requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { observeVisibility } from '../observeVisibility';

const ContentFragmentDefinition = record('ContentFragmentDefinition', {
  ...header,
  /**
   * The action that loads the content. The response must replace this node, with `partialUpdates`. If the request
   * fails, the placeholder stays. To show something else, use `partialUpdatesFallback`.
   */
  event: requiredOrNull(action()),
  /** The placeholder to show while the content loads. */
  skeleton: requiredOrNull(node()),
  /** The content, which is shown if `loading` is false. */
  child: requiredOrNull(node()),
  /**
   * How much of the placeholder must be visible before the content loads, from 0 to 1. With 0, the content loads
   * immediately.
   */
  visibilityThreshold: bound.real(0.3),
  /** Whether the content isn't loaded yet. The response with the content must set this to false. */
  loading: bound.boolean(true),
  /** Has no effect: what a shopper has selected is always kept. */
  keepAlive: bound.boolean(false),
});

/** A part of a page that requests its content when it becomes visible. */
export const contentFragment = component(
  ContentFragmentDefinition,
  ({ event, skeleton, child, visibilityThreshold: threshold, loading }, self) => {
    const box = useRef<HTMLDivElement>(null);
    const pageVersion = use(PageVersionContext);
    const eventJson = JSON.stringify(self.document?.event);
    const key = self.root['data-testid'];
    const [attempts, retry] = useReducer((count: number) => count + 1, 0);
    const requestContent = useEffectEvent(() => void event?.({ page_load_interaction: 'true' }, undefined, { retry }));
    // biome-ignore lint/correctness/useExhaustiveDependencies: the content is requested once for each event and key, even if the response changes other properties
    useEffect(() => {
      if (!loading) return;
      if (threshold <= 0) return runAsAutomaticAction(requestContent);
      const stopObserving = observeVisibility(box.current, threshold, (isVisible) => {
        if (!isVisible) return;
        stopObserving?.();
        requestContent();
      });
      return () => stopObserving?.();
    }, [loading, threshold, pageVersion, eventJson, attempts, key]);
    return (
      <div {...self.root} ref={box} className={layout.box}>
        <NodeView node={loading ? skeleton : child} />
      </div>
    );
  },
  { padding: 'no' },
);
