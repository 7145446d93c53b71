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
    const previousIndexes = isFirstTime ? [] : findPreviousIndexes(this.nodes, nodes);
    const keysOfRemovedTypes = this.findKeysOfRemovedTypes(nodes);
    const previousKeys = this.keys;
    this.keys = nodes.map((_, index) => {
      const previousIndex = previousIndexes[index];
      if (previousIndex !== undefined) return previousKeys[previousIndex] as string;
      // A new node takes over the key of a removed one. React then reuses the `NodeView` of the removed node, which
      // stays visible until the code for the new type is loaded.
      return keysOfRemovedTypes.shift() ?? this.createKey();
    });
    this.nodes = nodes;
    return this.keys;
  }

  /** Returns the keys of all previous nodes whose type no longer occurs in the list. */
  private findKeysOfRemovedTypes(nodes: Nodes): string[] {
    const types = new Set(nodes.map(({ type }) => type));
    return this.keys.filter((_, index) => !types.has(this.nodes[index]?.type));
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
