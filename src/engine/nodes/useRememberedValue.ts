import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { type Self, useNodeScope } from './component';

/** A component, as far as it can be told from others. */
export type IdentifiableComponent = Pick<Self, 'identity'> & Partial<Pick<Self, 'node' | 'context'>>;

interface Options<T> {
  /** Whether the shopper has made something of it, so that a new one would know less. */
  readonly isTouched?: (value: T) => boolean;
  /**
   * The properties that say what it holds. Without a name the component is known by all the others: they say what it is for.
   * What can only be opened may say the same in every row, and is known by its name alone.
   */
  readonly givenBy?: () => readonly string[];
}

/**
 * What a component holds, and the shopper has made something of. It outlives what is drawn of the component: in a tray that
 * opens again, in a row that has moved, in a page that has come anew. `kind` tells it from what else the component holds.
 */
export function useRememberedValue<T>(
  kind: string,
  self: IdentifiableComponent,
  make: () => T,
  { isTouched = (value) => value !== make(), givenBy }: Options<T> = {},
): RememberedValue<T> {
  /** What has gone from the screen, by the names of the components. The first to go is the first to come back. */
  const { memory } = useNodeScope();
  const left = memory.getOrCreate(kind, () => new Map<string, readonly T[]>());
  const find = () => (left.size > 0 && left.get(findComponentName(self, givenBy))) || [];
  const [found] = useState(() => find()[0]);
  const [, drawAgain] = useState({});
  const [held] = useState(() => new RememberedValue(found ?? make(), () => drawAgain({})));
  const arrive = useEffectEvent(() => {
    const [before, ...others] = find();
    if (before !== undefined) left.set(findComponentName(self, givenBy), others);
    // It has moved within one drawing, or another one of its name was quicker.
    const value = before ?? (found === undefined ? held.value : make());
    if (value !== held.value) held.set(value);
  });
  /** Without a name the shopper has made nothing of it. */
  const look = useEffectEvent(() => {
    const { value } = held;
    return { kind, name: (isTouched(value) && findComponentName(self, givenBy)) || '', value };
  });
  const leave = useEffectEvent(() => {
    const { name, value } = look();
    if (name) left.set(name, [...(left.get(name) ?? []), value]);
  });
  useLayoutEffect(() => {
    arrive();
    const end = memory.addMounted(() => look());
    return () => {
      end();
      leave();
    };
  }, [memory]);
  return held;
}

class RememberedValue<T> {
  constructor(
    public value: T,
    private readonly drawAgain: () => void,
  ) {}

  readonly set = (value: T): void => {
    this.value = value;
    this.drawAgain();
  };
}

/** Empty when nothing tells it from others. */
export function findComponentName(
  { identity, node, context }: IdentifiableComponent,
  givenBy?: Options<never>['givenBy'],
): string {
  const others = () => givenBy && { ...node?.parameters, ...Object.fromEntries(givenBy().map((name) => [name, null])) };
  const own = identity ?? node?.parameters.nodeId ?? others();
  return own === undefined ? '' : JSON.stringify([node?.type, own, context?.id]);
}
