import { useEffect, useLayoutEffect, useRef } from 'react';
import { isMap } from '../../records/codecs';
import type { ContextDataStore } from '../state/contextDataStore';
import { useNodeScope } from './component';
import { type NodeContext, type NodeDefinition, readDeclaredContext } from './node';
import { expandTemplateOrEmpty, type StoredTemplate } from './templates';

/**
 * Makes the states of nodes in a long list available before these nodes are drawn. For example, an action can change
 * the state of a row that the shopper hasn't scrolled to. Once a node is drawn, it keeps its state alive itself.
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

/** Finds all states that the nodes in a part of a page declare. */
function* findContexts(value: unknown, templates: readonly StoredTemplate[]): Generator<NodeContext> {
  if (typeof value !== 'object' || value === null) return;
  if (isMap(value) && isMap(value.template))
    return yield* findContexts(expandTemplateOrEmpty(templates, value), templates);
  const context = readDeclaredContext(value);
  if (context) yield context;
  for (const [key, inner] of Object.entries(value)) {
    // Nodes that an action would add to the page later don't exist yet.
    if (!key.startsWith('partialUpdates')) yield* findContexts(inner, templates);
  }
}
