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

  assignStableKeys(nodes: Nodes): readonly string[] {
    // Most lists are drawn only once. Without previous nodes there is nothing to compare.
    const isFirstTime = this.nodes.length === 0;
    this.keys = isFirstTime ? nodes.map(() => this.createKey()) : this.findOrCreateKeys(nodes);
    this.nodes = nodes;
    return this.keys;
  }

  private findOrCreateKeys(nodes: Nodes): readonly string[] {
    const previousIndexesByType = groupIndexesByType(this.nodes);
    const indexesByType = groupIndexesByType(nodes);
    const keyByIndex = new Map<number, string>();
    for (const [type, indexes] of indexesByType) {
      const previousIndexes = previousIndexesByType.get(type) ?? [];
      const matches = findPreviousIndexes(pickNodes(previousIndexes, this.nodes), pickNodes(indexes, nodes));
      for (const [position, index] of indexes.entries()) {
        const previousIndex = previousIndexes[matches[position] ?? -1];
        const key = this.keys[previousIndex ?? -1];
        if (key !== undefined) keyByIndex.set(index, key);
      }
    }
    // A new node takes over the key of a removed one if no node of the removed type is left. So `NodeView` can go on
    // showing the old node until the code for the new type is loaded.
    const freeKeys = this.keys.filter((_, index) => !indexesByType.has(this.nodes[index]?.type));
    return nodes.map((_, index) => keyByIndex.get(index) ?? freeKeys.shift() ?? this.createKey());
  }

  private createKey(): string {
    return String(this.createdCount++);
  }
}

/** Returns React keys for the nodes. */
export function useStableNodeKeys(nodes: Nodes): readonly string[] {
  const [stableKeys] = useState(() => new StableNodeKeys());
  return useMemo(() => stableKeys.assignStableKeys(nodes), [stableKeys, nodes]);
}

function groupIndexesByType(nodes: Nodes): ReadonlyMap<string | undefined, readonly number[]> {
  return groupBy(nodes.keys(), (index) => nodes[index]?.type);
}

function pickNodes(indexes: readonly number[], nodes: Nodes): Nodes {
  return indexes.map((index) => nodes[index] as NodeDefinition);
}
