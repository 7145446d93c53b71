import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { type Self, useNodeScope } from './component';

/** A component, with the information that distinguishes it from other components. */
export type IdentifiableComponent = Pick<Self, 'stableId'> & Partial<Pick<Self, 'node' | 'context'>>;

interface Options<T> {
  /** Whether the shopper has changed the value. Only changed values are remembered. */
  readonly isTouched?: (value: T) => boolean;
  /**
   * The names of the properties that set the start value. After a reload, a component without an id is recognised by
   * its properties. The properties named here are not compared, because the start value may have changed. If this
   * option isn't set, components without an id lose their value.
   */
  readonly givenBy?: () => readonly string[];
}

/**
 * Keeps a value, such as a typed text, while its component is unmounted. The component gets the value back when it is
 * mounted again: in a tray that is reopened, in a row that has moved, or on a reloaded page. `kind` separates the
 * values that different hooks remember for one component.
 */
export function useRememberedValue<T>(
  kind: string,
  self: IdentifiableComponent,
  create: () => T,
  { isTouched = (value) => value !== create(), givenBy }: Options<T> = {},
): RememberedValue<T> {
  const { memory } = useNodeScope();
  const unmountedValues: ValuesByName<T> = memory.getOrCreate(kind, () => new Map());
  const findName = () => findComponentName(self, givenBy);
  const [valueAtFirstRender] = useState(() => findValues(unmountedValues, findName)[0]);
  const [, drawAgain] = useState({});
  const [remembered] = useState(() => new RememberedValue(valueAtFirstRender ?? create(), () => drawAgain({})));

  const takeValue = useEffectEvent(() => {
    const found = removeFirstValue(unmountedValues, findName);
    // When a component moves, React renders the new instance before the old one has stored its value. So look up the
    // value again now. If another component with the same name has taken the value in the meantime, create a new value.
    const wasTakenByOther = found === undefined && valueAtFirstRender !== undefined;
    const value = found ?? (wasTakenByOther ? create() : remembered.value);
    if (value !== remembered.value) remembered.set(value);
  });
  const readNamedValue = useEffectEvent(() => {
    const { value } = remembered;
    // If the shopper hasn't changed the value, return an empty name, so that the value isn't remembered.
    const name = isTouched(value) ? findName() : '';
    return { kind, name, value };
  });
  useLayoutEffect(() => {
    // Take the value out of the memory while the component is mounted. Store the value there again when the component
    // is unmounted.
    takeValue();
    return memory.rememberAfterUnmount(() => readNamedValue());
  }, [memory]);
  return remembered;
}

/**
 * The values of unmounted components, by component name. Several components with the same name get their values back in
 * the order in which the values were stored.
 */
type ValuesByName<T> = Map<string, readonly T[]>;

function findValues<T>(valuesByName: ValuesByName<T>, findName: () => string): readonly T[] {
  // Call `findName` only if there are any values, which is rare. It is slow, because it may build the name from all
  // properties of the component.
  return valuesByName.size > 0 ? (valuesByName.get(findName()) ?? []) : [];
}

/** Removes the first value that is stored under the component's name, and returns it. */
function removeFirstValue<T>(valuesByName: ValuesByName<T>, findName: () => string): T | undefined {
  const [first, ...others] = findValues(valuesByName, findName);
  if (first !== undefined) valuesByName.set(findName(), others);
  return first;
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
 * Returns a name by which the component is recognised after a reload. Returns an empty string if the component can't be
 * distinguished from others.
 */
export function findComponentName(
  { stableId, node, context }: IdentifiableComponent,
  givenBy?: Options<never>['givenBy'],
): string {
  const readOtherProperties = () =>
    givenBy && { ...node?.parameters, ...Object.fromEntries(givenBy().map((property) => [property, null])) };
  const name = stableId ?? node?.parameters.nodeId ?? readOtherProperties();
  return name === undefined ? '' : JSON.stringify([node?.type, name, context?.id]);
}
