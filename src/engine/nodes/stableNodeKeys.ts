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
    this.keys = isFirstTime ? nodes.map(() => this.createKey()) : this.reuseOrCreateKeys(nodes);
    this.nodes = nodes;
    return this.keys;
  }

  /**
   * Returns the previous keys of the nodes that were already in the list. A new node takes over the key of a node whose
   * type has gone from the list, so that `NodeView` shows the old node until the code for the new type is loaded. The
   * other new nodes get new keys.
   */
  private reuseOrCreateKeys(nodes: Nodes): readonly string[] {
    const types = new Set(nodes.map(({ type }) => type));
    const keysOfRemovedTypes = this.keys.filter((_, index) => !types.has(this.nodes[index]?.type));
    return findPreviousIndexes(this.nodes, nodes).map((previousIndex) => {
      if (previousIndex !== undefined) return this.keys[previousIndex] as string;
      return keysOfRemovedTypes.shift() ?? this.createKey();
    });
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
