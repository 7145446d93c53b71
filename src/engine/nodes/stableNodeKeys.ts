import { useMemo, useState } from 'react';
import { findPreviousIndexes, groupBy } from './findPreviousIndexes';
import type { NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/**
 * Names for the nodes of one list. With them each keeps what it has, and what the shopper has set in it, whatever comes and
 * goes beside it.
 */
export class StableNodeKeys {
  private nodes: Nodes = [];
  private keys: readonly string[] = [];
  private createdCount = 0;

  assignKeysAsBefore(nodes: Nodes): readonly string[] {
    // Most lists are drawn only once, and then there is nothing to tell apart.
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
    // In the place of a type that has gone stands what is new. What was there stays until that can be drawn.
    const gone = this.keys.filter((_, place) => !types.has(this.nodes[place]?.type));
    this.keys = nodes.map((_, place) => names.get(place) ?? gone.shift() ?? String(this.createdCount++));
    this.nodes = nodes;
    return this.keys;
  }
}

/** Keys for what is drawn of the nodes. */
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
