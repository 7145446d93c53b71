import { useMemo, useState } from 'react';
import { groupBy } from '../../records/groupBy';
import { findPreviousIndexes } from './findPreviousIndexes';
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
    const keys = isFirstTime ? nodes.map(() => this.createKey()) : this.findOrCreateKeys(nodes);
    this.latest = nodes.map((node, index) => ({ node, key: keys[index] as string }));
    return keys;
  }

  private findOrCreateKeys(nodes: Nodes): readonly string[] {
    const previousByType = groupBy(this.latest, ({ node }) => node.type);
    const nodesByType = groupBy(nodes, ({ type }) => type);
    // The keys that the nodes of each type had before, in the order of the nodes. New nodes have none.
    const keysByType = new Map(
      [...nodesByType].map(([type, sameType]) => [type, findPreviousKeys(previousByType.get(type) ?? [], sameType)]),
    );
    // A new node takes over the key of a removed one if no node of the removed type is left. So `NodeView` can go on
    // showing the old node until the code for the new type is loaded.
    const freeKeys = this.latest.filter(({ node }) => !nodesByType.has(node.type)).map(({ key }) => key);
    return nodes.map(({ type }) => keysByType.get(type)?.shift() ?? freeKeys.shift() ?? this.createKey());
  }

  private createKey(): string {
    return String(this.createdCount++);
  }
}

function findPreviousKeys(previous: readonly KeyedNode[], nodes: Nodes): (string | undefined)[] {
  const previousNodes = previous.map(({ node }) => node);
  return findPreviousIndexes(previousNodes, nodes).map((index) =>
    index === undefined ? undefined : previous[index]?.key,
  );
}

/** Returns React keys for the nodes. */
export function useStableNodeKeys(nodes: Nodes): readonly string[] {
  const [stableKeys] = useState(() => new StableNodeKeys());
  return useMemo(() => stableKeys.assignStableKeys(nodes), [stableKeys, nodes]);
}
