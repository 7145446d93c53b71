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

  /**
   * Returns the keys for a new version of the list. Nodes that were in the previous version keep their keys. A new node
   * takes over the key of a removed node, if possible: React then reuses the `NodeView` of the removed node, which
   * stays visible until the code for the new node is loaded.
   */
  assignStableKeys(nodes: Nodes): readonly string[] {
    const previousKeys = this.keys;
    const previousIndexes = findPreviousIndexes(this.nodes, nodes);
    const reusableKeys = this.findKeysOfRemovedTypes(nodes);
    this.keys = previousIndexes.map((previousIndex) => {
      if (previousIndex !== undefined) return previousKeys[previousIndex] as string;
      return reusableKeys.shift() ?? this.createKey();
    });
    this.nodes = nodes;
    return this.keys;
  }

  /**
   * Returns the keys of previous nodes whose type no longer occurs in the list. New nodes can safely reuse these keys:
   * state, such as typed text, only passes to a new node if both the key and the type are the same.
   */
  private findKeysOfRemovedTypes(nodes: Nodes): string[] {
    const types = new Set(nodes.map(({ type }) => type));
    return this.keys.filter((_, index) => !types.has(this.nodes[index]?.type));
  }

  private createKey(): string {
    return String(this.createdCount++);
  }
}

/** Returns React keys for the nodes of a list. A node keeps its key when other nodes are added or removed. */
export function useStableNodeKeys(nodes: Nodes): readonly string[] {
  const [stableKeys] = useState(() => new StableNodeKeys());
  return useMemo(() => stableKeys.assignStableKeys(nodes), [stableKeys, nodes]);
}
