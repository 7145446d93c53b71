import { useMemo, useState } from 'react';
import type { NodeDefinition } from './node';
import { grouped, sameNodes } from './sameNodes';

type Nodes = readonly NodeDefinition[];

/**
 * Names for the nodes of one list. With them each keeps what it has, and what the shopper has set in it, whatever comes and
 * goes beside it.
 */
export class SiblingNames {
  private nodes: Nodes = [];
  private names: readonly string[] = [];
  private made = 0;

  of(nodes: Nodes): readonly string[] {
    // Most lists are drawn only once, and then there is nothing to tell apart.
    if (this.nodes.length === 0) {
      this.nodes = nodes;
      this.names = nodes.map(() => String(this.made++));
      return this.names;
    }
    const names = new Map<number, string>();
    const before = placesByType(this.nodes);
    const types = placesByType(nodes);
    for (const [type, places] of types) {
      const earlier = before.get(type) ?? [];
      const found = sameNodes(at(earlier, this.nodes), at(places, nodes));
      for (const [index, place] of places.entries()) {
        const name = this.names[earlier[found[index] ?? -1] ?? -1];
        if (name !== undefined) names.set(place, name);
      }
    }
    // In the place of a type that has gone stands what is new. What was there stays until that can be drawn.
    const gone = this.names.filter((_, place) => !types.has(this.nodes[place]?.type));
    this.names = nodes.map((_, place) => names.get(place) ?? gone.shift() ?? String(this.made++));
    this.nodes = nodes;
    return this.names;
  }
}

/** Keys for what is drawn of the nodes. */
export function useSiblingNames(nodes: Nodes): readonly string[] {
  const [names] = useState(() => new SiblingNames());
  return useMemo(() => names.of(nodes), [names, nodes]);
}

function placesByType(nodes: Nodes): ReadonlyMap<string | undefined, readonly number[]> {
  return grouped(nodes.keys(), (place) => nodes[place]?.type);
}

function at(places: readonly number[], nodes: Nodes): Nodes {
  return places.map((place) => nodes[place] as NodeDefinition);
}
