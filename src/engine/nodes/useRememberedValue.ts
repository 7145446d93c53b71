import { useEffectEvent, useLayoutEffect, useState } from 'react';
import { type Self, useNodeScope } from './component';

/** A component, with the information that distinguishes it from other components. */
export type IdentifiableComponent = Pick<Self, 'stableId'> & Partial<Pick<Self, 'node' | 'context'>>;

interface Options<T> {
  /** Whether the shopper has changed the value. Only changed values are remembered. */
  readonly isTouched?: (value: T) => boolean;
  /**
   * The names of the properties that set the start value. When the page reloads, a component without an id is
   * recognised by its properties. The properties listed here are ignored, because the start value may have changed.
   * Without this option, only components with an id keep their value.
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
    // When a component moves, React renders the new instance before the old one has stored its value. So the value is
    // looked up again here. If another component with the same name has taken the value since the first render, this
    // component creates a new one.
    const wasTakenByOther = found === undefined && valueAtFirstRender !== undefined;
    const value = found ?? (wasTakenByOther ? create() : remembered.value);
    if (value !== remembered.value) remembered.set(value);
  });
  const readNamedValue = useEffectEvent(() => {
    const { value } = remembered;
    // An untouched value gets an empty name, so that it isn't remembered.
    const name = isTouched(value) ? findName() : '';
    return { kind, name, value };
  });
  useLayoutEffect(() => {
    // While the component is mounted, the component holds the value. While the component is unmounted, the memory holds
    // the value.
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
  // Usually there are no values. Then `findName` isn't called. The name may contain all properties of the component,
  // which makes `findName` slow.
  return valuesByName.size > 0 ? (valuesByName.get(findName()) ?? []) : [];
}

/** Removes the first value of a component from the map, and returns this value. */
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
 * Returns a name for the component. The name is the same after a reload. If the component can't be distinguished from
 * others, returns an empty string.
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
