import { useEffect, useLayoutEffect, useState } from 'react';
import { isMap } from '../../records/codecs';
import type { ContextDataStore } from '../state/contextDataStore';
import { useNodeScope } from './component';
import { type NodeContext, type NodeDefinition, readDeclaredContext } from './node';
import { getFilledTemplateCopiesOrNone, type StoredTemplate } from './templates';

/**
 * Makes the states of nodes in a long list available before these nodes are drawn. Example: an action changes the state
 * of a row that the shopper hasn't scrolled to. The states are created when one of them is needed, and released when
 * their node is drawn or removed. A drawn node keeps its own state.
 */
export function useOnDemandStatesForUndrawnNodes(undrawnNodes: readonly NodeDefinition[]): void {
  const { states, templates } = useNodeScope();
  const [undrawnStates] = useState(() => new StatesOfUndrawnNodes());
  useLayoutEffect(() => {
    // Release the states of nodes that were drawn or removed since the last run.
    undrawnStates.releaseStatesOfAllNodesExcept(undrawnNodes);
    if (undrawnNodes.length === 0) return;
    return states.addCreatorOfMissingStates(() => undrawnStates.createStatesFor(undrawnNodes, states, templates));
  }, [undrawnStates, undrawnNodes, states, templates]);
  // Release all remaining states when the list is unmounted. The effect above can't do this in its cleanup, which also
  // runs whenever the list changes: nodes that aren't drawn yet would lose their values.
  useEffect(() => () => undrawnStates.releaseStatesOfAllNodesExcept([]), [undrawnStates]);
}

/** The states that were created for undrawn nodes. */
class StatesOfUndrawnNodes {
  private readonly releasesByNode = new Map<NodeDefinition, readonly (() => void)[]>();

  createStatesFor(
    nodes: readonly NodeDefinition[],
    states: ContextDataStore,
    templates: readonly StoredTemplate[],
  ): void {
    for (const node of nodes) {
      if (this.releasesByNode.has(node)) continue;
      this.releasesByNode.set(node, createStates([...findContexts(node, templates)], states));
    }
  }

  /**
   * Releases the states of all nodes that have been drawn or removed, so that only those of `stillUndrawnNodes` are
   * left.
   */
  releaseStatesOfAllNodesExcept(stillUndrawnNodes: readonly NodeDefinition[]): void {
    const stillUndrawn = new Set(stillUndrawnNodes);
    for (const [node, releaseStates] of this.releasesByNode) {
      if (stillUndrawn.has(node)) continue;
      for (const release of releaseStates) release();
      this.releasesByNode.delete(node);
    }
  }
}

/** Creates the states, and returns functions that release them again. */
function createStates(contexts: readonly NodeContext[], states: ContextDataStore): (() => void)[] {
  return contexts.flatMap((context) => {
    try {
      const state = states.takeOverOrCreateStateForNode(context);
      state.applyStartValuesOncePerMount(context);
      return states.keepStateWhileMounted(state);
    } catch {
      // Ignore an invalid context. It is reported when its node is drawn.
      return [];
    }
  });
}

/** Finds every state that is declared by a node in this part of the page. */
function* findContexts(value: unknown, templates: readonly StoredTemplate[]): Generator<NodeContext> {
  if (typeof value !== 'object' || value === null) return;
  if (isMap(value) && isMap(value.template))
    return yield* findContexts(getFilledTemplateCopiesOrNone(templates, value), templates);
  const context = readDeclaredContext(value);
  if (context) yield context;
  for (const [key, inner] of Object.entries(value)) {
    // Skip `partialUpdates`. They contain nodes that an action may add to the page later. Until then, the page doesn't
    // have the states of these nodes.
    if (!key.startsWith('partialUpdates')) yield* findContexts(inner, templates);
  }
}
