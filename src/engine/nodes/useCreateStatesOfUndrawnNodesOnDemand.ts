import { useEffect, useLayoutEffect, useRef } from 'react';
import { isMap } from '../../records/codecs';
import type { ContextDataStore } from '../state/contextDataStore';
import { useNodeScope } from './component';
import { type NodeContext, type NodeDefinition, readDeclaredContext } from './node';
import { getTemplateCopiesOrEmpty, type StoredTemplate } from './templates';

/**
 * Makes the states of nodes in a long list available before these nodes are drawn. For example, an action can change
 * the state of a row that the shopper hasn't scrolled to. Once a node is drawn, it keeps its state alive itself.
 */
export function useCreateStatesOfUndrawnNodesOnDemand(undrawnNodes: readonly NodeDefinition[]): void {
  const { states, templates } = useNodeScope();
  const releasesByNode = useRef(new Map<NodeDefinition, readonly (() => void)[]>());
  useLayoutEffect(() => {
    const { current: releases } = releasesByNode;
    // Only the states of nodes that have been drawn or removed since are released. If the cleanup of this effect
    // released all states, the nodes that still wait to be drawn would lose their values.
    const stillUndrawn = new Set(undrawnNodes);
    for (const [node, releaseStates] of releases) {
      if (stillUndrawn.has(node)) continue;
      for (const release of releaseStates) release();
      releases.delete(node);
    }
    if (undrawnNodes.length === 0) return;
    return states.createWhenMissing(() => {
      for (const node of undrawnNodes) {
        if (!releases.has(node)) releases.set(node, mountStates([...findContexts(node, templates)], states));
      }
    });
  }, [undrawnNodes, states, templates]);
  useEffect(() => {
    const { current: releases } = releasesByNode;
    return () => {
      for (const release of [...releases.values()].flat()) release();
      releases.clear();
    };
  }, []);
}

/** Creates the states, and returns functions that release them again. */
function mountStates(contexts: readonly NodeContext[], states: ContextDataStore): (() => void)[] {
  return contexts.flatMap((context) => {
    try {
      const state = states.getOrCreate(context);
      state.applyStartValuesOncePerContext(context);
      return states.keepStateWhileMounted(state);
    } catch {
      // An invalid context is reported when its node is drawn.
      return [];
    }
  });
}

/** Finds all states that the nodes in a part of a page declare. */
function* findContexts(value: unknown, templates: readonly StoredTemplate[]): Generator<NodeContext> {
  if (typeof value !== 'object' || value === null) return;
  if (isMap(value) && isMap(value.template))
    return yield* findContexts(getTemplateCopiesOrEmpty(templates, value), templates);
  const context = readDeclaredContext(value);
  if (context) yield context;
  for (const [key, inner] of Object.entries(value)) {
    // Nodes that an action would add to the page later don't exist yet.
    if (!key.startsWith('partialUpdates')) yield* findContexts(inner, templates);
  }
}
