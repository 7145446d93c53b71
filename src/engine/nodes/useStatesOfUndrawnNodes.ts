import { useEffect, useLayoutEffect, useRef } from 'react';
import { isMap } from '../../records/codecs';
import type { ContextDataStore } from '../state/contextDataStore';
import { useNodeScope } from './component';
import { type NodeContext, type NodeDefinition, readDeclaredContext } from './node';
import { expandTemplateOrEmpty, type StoredTemplate } from './templates';

/**
 * Nodes of a long list that are drawn only when the shopper gets there count as present all the same: whoever looks for
 * their states finds them. From its first drawing on, a node holds its state itself.
 */
export function useStatesOfUndrawnNodes(undrawnNodes: readonly NodeDefinition[]): void {
  const { states, templates } = useNodeScope();
  const held = useRef(new Map<NodeDefinition, readonly (() => void)[]>());
  useLayoutEffect(() => {
    const coming = new Set(undrawnNodes);
    for (const [node, leaves] of held.current) {
      if (coming.has(node)) continue;
      for (const leave of leaves) leave();
      held.current.delete(node);
    }
    if (undrawnNodes.length === 0) return;
    return states.createWhenMissing(() => {
      for (const node of undrawnNodes) {
        if (!held.current.has(node)) held.current.set(node, mountStates([...findContexts(node, templates)], states));
      }
    });
  }, [undrawnNodes, states, templates]);
  useEffect(() => {
    const { current } = held;
    return () => {
      for (const leave of [...current.values()].flat()) leave();
      current.clear();
    };
  }, []);
}

function mountStates(contexts: readonly NodeContext[], states: ContextDataStore): (() => void)[] {
  return contexts.flatMap((context) => {
    try {
      const state = states.getOrCreate(context);
      state.applyStartValuesUnlessChanged(context);
      return states.keepStateWhileMounted(state);
    } catch {
      return [];
    }
  });
}

/** All that nodes declare in a part of a page. */
function* findContexts(value: unknown, templates: readonly StoredTemplate[]): Generator<NodeContext> {
  if (typeof value !== 'object' || value === null) return;
  if (isMap(value) && isMap(value.template))
    return yield* findContexts(expandTemplateOrEmpty(templates, value), templates);
  const context = readDeclaredContext(value);
  if (context) yield context;
  for (const [key, inner] of Object.entries(value)) {
    // What an action will put into the page is not there yet.
    if (!key.startsWith('partialUpdates')) yield* findContexts(inner, templates);
  }
}
