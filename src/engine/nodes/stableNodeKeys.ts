import { useMemo, useState } from 'react';
import { findPreviousIndexes, groupBy } from './findPreviousIndexes';
import type { NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/**
 * Assigns React keys to the nodes of a list. A node keeps its key when the list is loaded again and others were added
 * or removed, so that its component keeps its state, for example a text that the shopper has typed.
 */
export class StableNodeKeys {
  private nodes: Nodes = [];
  private keys: readonly string[] = [];
  private createdCount = 0;

  assignKeysAsBefore(nodes: Nodes): readonly string[] {
    // Most lists are drawn only once. Without previous nodes there is nothing to compare.
    if (this.nodes.length === 0) {
      this.nodes = nodes;
      this.keys = nodes.map(() => String(this.createdCount++));
      return this.keys;
    }
    const names = new Map<number, string>();
    const before = indexesByType(this.nodes);
    const types = indexesByType(nodes);
    for (const [type, places] of types) {
      const earlier = before.get(type) ?? [];
      const found = findPreviousIndexes(pickNodes(earlier, this.nodes), pickNodes(places, nodes));
      for (const [index, place] of places.entries()) {
        const name = this.keys[earlier[found[index] ?? -1] ?? -1];
        if (name !== undefined) names.set(place, name);
      }
    }
    // A new node takes over the key of a removed one if no node of the removed type is left. So `NodeView` can go on
    // showing the old node until the code for the new type is loaded.
    const gone = this.keys.filter((_, place) => !types.has(this.nodes[place]?.type));
    this.keys = nodes.map((_, place) => names.get(place) ?? gone.shift() ?? String(this.createdCount++));
    this.nodes = nodes;
    return this.keys;
  }
}

/** Returns React keys for the nodes. */
export function useStableNodeKeys(nodes: Nodes): readonly string[] {
  const [names] = useState(() => new StableNodeKeys());
  return useMemo(() => names.assignKeysAsBefore(nodes), [names, nodes]);
}

function indexesByType(nodes: Nodes): ReadonlyMap<string | undefined, readonly number[]> {
  return groupBy(nodes.keys(), (place) => nodes[place]?.type);
}

function pickNodes(places: readonly number[], nodes: Nodes): Nodes {
  return places.map((place) => nodes[place] as NodeDefinition);
}
