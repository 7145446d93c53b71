import { useMemo, useState } from 'react';
import { findPreviousIndexes, groupBy } from './findPreviousIndexes';
import type { NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

interface KeyedNode {
  readonly node: NodeDefinition;
  readonly key: string;
}

/**
 * Assigns React keys to the nodes of a list. A node keeps its key when the list is loaded again and others were added
 * or removed, so that its component keeps its state, for example a text that the shopper has typed.
 */
export class StableNodeKeys {
  private latest: readonly KeyedNode[] = [];
  private createdCount = 0;

  assignStableKeys(nodes: Nodes): readonly string[] {
    // Most lists are drawn only once. Without previous nodes there is nothing to compare.
    const isFirstTime = this.latest.length === 0;
    this.latest = isFirstTime ? nodes.map((node) => ({ node, key: this.createKey() })) : this.findOrCreateKeys(nodes);
    return this.latest.map(({ key }) => key);
  }

  private findOrCreateKeys(nodes: Nodes): readonly KeyedNode[] {
    const previousByType = groupBy(this.latest, ({ node }) => node.type);
    const indexesByType = groupBy(nodes.keys(), (index) => nodes[index]?.type);
    const keyByIndex = new Map<number, string | undefined>();
    for (const [type, indexes] of indexesByType) {
      const previous = previousByType.get(type) ?? [];
      const previousIndexes = findPreviousIndexes(
        previous.map(({ node }) => node),
        indexes.map((index) => nodes[index] as NodeDefinition),
      );
      for (const [position, previousIndex] of previousIndexes.entries())
        if (previousIndex !== undefined) keyByIndex.set(indexes[position] as number, previous[previousIndex]?.key);
    }
    // A new node takes over the key of a removed one if no node of the removed type is left. So `NodeView` can go on
    // showing the old node until the code for the new type is loaded.
    const freeKeys = this.latest.filter(({ node }) => !indexesByType.has(node.type)).map(({ key }) => key);
    return nodes.map((node, index) => ({ node, key: keyByIndex.get(index) ?? freeKeys.shift() ?? this.createKey() }));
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
