import { useMemo, useState } from 'react';
import { findPreviousIndexes } from './findPreviousIndexes';
import type { NodeDefinition } from './node';

type Nodes = readonly NodeDefinition[];

/**
 * Assigns React keys to the nodes of a list. A node keeps its key when other nodes are added or removed, so that its
 * component keeps its state, for example a text that the shopper has typed.
 */
export class StableNodeKeys {
  private nodes: Nodes = [];
  /** The key of each node, in the order of `nodes`. */
  private keys: readonly string[] = [];
  private createdCount = 0;

  assignStableKeys(nodes: Nodes): readonly string[] {
    // Most lists are drawn only once. Without previous nodes there is nothing to compare.
    const isFirstTime = this.nodes.length === 0;
    this.keys = isFirstTime ? nodes.map(() => this.createKey()) : this.keepOrCreateKeys(nodes);
    this.nodes = nodes;
    return this.keys;
  }

  /** Returns the previous keys of the nodes that were already in the list, and other keys for new nodes. */
  private keepOrCreateKeys(nodes: Nodes): readonly string[] {
    // If the last node of a type was removed, a new node takes over its key. `NodeView` then shows the old node until
    // the code for the new type is loaded. Each of these keys is used once, in the order of the list.
    const types = new Set(nodes.map(({ type }) => type));
    const keysOfRemovedTypes = this.keys.filter((_, index) => !types.has(this.nodes[index]?.type));
    const keys: string[] = [];
    for (const previousIndex of findPreviousIndexes(this.nodes, nodes)) {
      const previousKey = previousIndex === undefined ? undefined : this.keys[previousIndex];
      keys.push(previousKey ?? keysOfRemovedTypes.shift() ?? this.createKey());
    }
    return keys;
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
