import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { type Self, useNodeScope } from './component';

/** A component, with the information that distinguishes it from other components. */
export type IdentifiableComponent = Pick<Self, 'identity'> & Partial<Pick<Self, 'node' | 'context'>>;

interface Options<T> {
  /** Whether the shopper has changed the value. Only changed values are remembered. */
  readonly isTouched?: (value: T) => boolean;
  /**
   * Names of the properties that set the value. A component without an identity is recognised by all its other
   * properties, which say what the value is for. Without this option, such a component isn't remembered.
   */
  readonly givenBy?: () => readonly string[];
}

/**
 * Creates a value that outlives its component, such as a text that the shopper has typed. The value is found again when
 * the component is mounted again: in a tray that is reopened, in a row that has moved, or on a reloaded page. `kind`
 * separates the values that different hooks remember for one component.
 */
export function useRememberedValue<T>(
  kind: string,
  self: IdentifiableComponent,
  make: () => T,
  { isTouched = (value) => value !== make(), givenBy }: Options<T> = {},
): RememberedValue<T> {
  /**
   * Values of unmounted components, by the components' names. If several components have the same name, the first value
   * that was left is the first to be found again.
   */
  const { memory } = useNodeScope();
  const left = memory.getOrCreate(kind, () => new Map<string, readonly T[]>());
  const find = () => (left.size > 0 && left.get(findComponentName(self, givenBy))) || [];
  const [found] = useState(() => find()[0]);
  const [, drawAgain] = useState({});
  const [held] = useState(() => new RememberedValue(found ?? make(), () => drawAgain({})));
  const arrive = useEffectEvent(() => {
    const [before, ...others] = find();
    if (before !== undefined) left.set(findComponentName(self, givenBy), others);
    // The component has moved within one render, so its value was left just now, after `useState` had looked for it. Or
    // another component with the same name has taken the value in the meantime, and this one needs a new value.
    const value = before ?? (found === undefined ? held.value : make());
    if (value !== held.value) held.set(value);
  });
  /** An untouched value gets an empty name, so that it isn't remembered. */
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

/**
 * Returns a name for the component that is the same after a reload, or an empty string if it can't be distinguished
 * from others.
 */
export function findComponentName(
  { identity, node, context }: IdentifiableComponent,
  givenBy?: Options<never>['givenBy'],
): string {
  const others = () => givenBy && { ...node?.parameters, ...Object.fromEntries(givenBy().map((name) => [name, null])) };
  const own = identity ?? node?.parameters.nodeId ?? others();
  return own === undefined ? '' : JSON.stringify([node?.type, own, context?.id]);
}
