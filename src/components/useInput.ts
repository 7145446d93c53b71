import { useLayoutEffect, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { NodeScope } from '../engine/nodes/nodeScope';
import { useRememberedValue } from '../engine/nodes/useRememberedValue';
import type { InputSetByUser } from '../engine/nodes/userInput';
import { Edit } from '../engine/state/timeline';
import { Input, type InputOptions, type SentValues } from './input';

/**
 * Returns the input of a control. It starts with the value from the document or the page's state. A value that the
 * shopper sets stays until the document or the state provides a new one. `toSentValues` returns the parameters to send.
 */
export function useInput<P, T>(
  self: Self<P>,
  readValue: (properties: P) => T,
  toSentValues: (value: T) => SentValues = () => ({}),
  stableId = self.stableId,
): Input<T> {
  const input = useInputWithoutRedraw(self, readValue, toSentValues, { stableId });
  useSyncExternalStore(input.subscribe, input.current);
  return input;
}

interface ControlTraits extends Pick<InputOptions<unknown>, 'isText' | 'isSecret'> {
  /** Identifies the control on its page. Default: the name that the document gives the component. */
  readonly stableId?: string | undefined;
}

/**
 * Like `useInput`, but setting a value doesn't render the component again. The value is kept when the component is
 * removed and created again, for example when a tray is closed and reopened, or when a row moves.
 */
export function useInputWithoutRedraw<P, T>(
  self: Self<P>,
  readValue: (properties: P) => T,
  toSentValues: (value: T) => SentValues,
  { stableId = self.stableId, isText = false, isSecret = false }: ControlTraits = {},
): Input<T> {
  const page = useNodeScope();
  // Must run before `useRememberedValue`, which looks for a restored input.
  restoreInputs(page);
  const { document, context, node } = self;
  // Names the properties that contain the value: for a check box, these are `value` and `selected`.
  const findPropertiesWithValue = () => findReadProperties(self.currentProperties(), readValue);
  const options = {
    readGivenValue: () => readValue(self.currentProperties()),
    toSentValues,
    document,
    hasValueInDocument: () => findPropertiesWithValue().some((name) => document?.[name] !== undefined),
    isStateChangedByUser: () => hasUserChangedState(page, self, findPropertiesWithValue()),
    isNameless: stableId === undefined,
    isText,
    isSecret,
  };
  const { value: input } = useRememberedValue('inputs', { stableId, context, node }, () => new Input(page, options), {
    isTouched: ({ edit }) => edit !== undefined,
    givenBy: findPropertiesWithValue,
  });
  input.options = options;
  useLayoutEffect(() => input.mount(), [input]);
  return input;
}

/**
 * Whether the shopper, and not a response, has set the current value of one of these properties in the page's state.
 * Values that an observer has set because of the shopper's change count, too.
 */
function hasUserChangedState<P>(page: NodeScope, self: Self<P>, properties: readonly string[]): boolean {
  const state = page.states.findOrCreateDeclaredState(self.context?.id);
  const sources = properties.map((name) => state?.sourceOfEntry(self.statePathOf(name) ?? ''));
  return sources.some((source) => source instanceof Edit && source.firstTriggeringEditOrSelf.triggeredBy === undefined);
}

/**
 * Restores the values that the shopper entered before the page or the app was closed. Runs when the first control of
 * the page is rendered.
 */
function restoreInputs(page: NodeScope): void {
  // Don't restore values that the backend has refused while the page was loading.
  const findRestoredInputs = () => page.memory.restoredInput?.inputs.filter(({ edit }) => !edit.isRefusedOrLost);
  page.memory.getOrRestoreValues('inputs', findRestoredInputs, (input) => restoreInput(input, page));
}

/**
 * Recreates an input that the shopper has edited. The input first gets the page's value and then the shopper's, so that
 * it can return to the page's value if the backend refuses the edit.
 */
function restoreInput({ value, seen: valueBeforeEdit, edit }: InputSetByUser, page: NodeScope): Input<unknown> {
  // Placeholder options, used until the control is mounted and provides its own. `toSentValues` returns nothing,
  // because until then the page itself sends the restored value.
  const options = {
    readGivenValue: () => valueBeforeEdit.value,
    toSentValues: () => ({}),
    document: undefined,
    hasValueInDocument: () => false,
  };
  const input = new Input(page, options, valueBeforeEdit);
  input.set(value, edit);
  return input;
}

/** Calls `read` and returns the names of the properties that `read` has used. */
function findReadProperties<P>(properties: P, read: (properties: P) => unknown): readonly string[] {
  const names = new Set<string>();
  const getAndNoteName = (target: object, name: string | symbol) => {
    if (typeof name === 'string') names.add(name);
    return Reflect.get(target, name);
  };
  read(new Proxy(properties as object, { get: getAndNoteName }) as P);
  return [...names];
}
