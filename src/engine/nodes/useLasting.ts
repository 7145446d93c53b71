import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { type Self, useNodeScope } from './component';

/** A component, as far as it can be told from others. */
export type Named = Pick<Self, 'identity'> & Partial<Pick<Self, 'node'>>;

interface Left {
  readonly name: string | undefined;
  readonly value: unknown;
}

/**
 * Like `useState`, but what a component with a name holds stays when a new page has it in another place. `end` gets what
 * nobody goes on with.
 */
export function useLasting<T>({ identity, node }: Named, make: () => T, end?: (value: T) => void) {
  const { memory } = useNodeScope();
  const [value, setValue] = useState(make);
  /** Of components that have gone within this drawing. */
  const left = memory.keep('left', () => new Set<Left>());
  const own = identity ?? node?.parameters.nodeId;
  const name = own === undefined ? undefined : JSON.stringify([node?.type, own]);
  const arrive = useEffectEvent(() => {
    const before = name === undefined ? undefined : [...left].find((other) => other.name === name);
    if (before && left.delete(before)) setValue(() => before.value as T);
  });
  const leave = useEffectEvent(() => {
    const last = { name, value };
    left.add(last);
    queueMicrotask(() => left.delete(last) && end?.(value));
  });
  useLayoutEffect(() => {
    arrive();
    return () => leave();
  }, []);
  return [value, setValue] as const;
}
