import { identityOf, type NodeDefinition } from './node';

interface Named {
  readonly type: string | undefined;
  readonly name: string;
}

/** Names for the nodes of one list. With them each keeps what it has, whatever comes and goes beside it. */
export class SiblingNames {
  /** What nothing tells apart has the name that it got when it first appeared. */
  private nameless: readonly Named[] = [];
  private made = 0;

  of(nodes: readonly NodeDefinition[]): readonly string[] {
    const seen = new Map<string, number>();
    const known = new Map(this.nameless.map(({ type }) => [type, [] as string[]]));
    for (const { type, name } of this.nameless) known.get(type)?.push(name);
    // The first of a type is still the first of that type.
    const identities = nodes.map((node) => nameOf(node));
    const names = nodes.map(({ type }, index) => {
      const identity = identities[index];
      if (identity === undefined) return known.get(type)?.shift();
      const count = seen.get(identity) ?? 0;
      seen.set(identity, count + 1);
      return `${count} ${identity}`;
    });
    // What is new stands in the place of what has gone, which stays until its successor can be drawn.
    const gone = [...known.values()].flat();
    const all = names.map((name) => name ?? gone.shift() ?? String(this.made++));
    this.nameless = nodes
      .map(({ type }, index) => ({ type, name: all[index] ?? '' }))
      .filter((_, index) => identities[index] === undefined);
    return all;
  }
}

/** By its id another node takes its place, maybe with another key. */
function nameOf(node: NodeDefinition): string | undefined {
  const { nodeId } = node.parameters;
  return typeof nodeId === 'string' ? nodeId : identityOf(node);
}
