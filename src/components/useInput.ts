import { useLayoutEffect, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { FilledInput } from '../engine/nodes/filledIn';
import type { NodeScope } from '../engine/nodes/scope';
import { useLasting } from '../engine/nodes/useLasting';
import { Input, type Sent } from './input';

/**
 * What a control holds. It begins with what the document or the page's state gives; the shopper's choice then stays until
 * that gives something else. `write` says how it is sent.
 */
export function useInput<P, T>(
  self: Self<P>,
  givenBy: (properties: P) => T,
  write: (value: T) => Sent = () => ({}),
  identity = self.identity,
): Input<T> {
  const input = useQuietInput(self, givenBy, write, { identity });
  useSyncExternalStore(input.subscribe, input.current);
  return input;
}

/**
 * The same without being drawn again when the shopper sets it. It outlives what is drawn of it: in a tray that opens
 * again, in a row that has moved.
 */
export function useQuietInput<P, T>(
  self: Self<P>,
  givenBy: (properties: P) => T,
  write: (value: T) => Sent,
  {
    identity = self.identity,
    isText = false,
    isSecret = false,
  }: {
    readonly identity?: string | undefined;
    readonly isText?: boolean;
    readonly isSecret?: boolean | undefined;
  } = {},
): Input<T> {
  const page = useNodeScope();
  // As if they had just gone from the screen.
  page.memory.keep('inputs', () => {
    const left = new Map<string, readonly Input<unknown>[]>();
    for (const input of page.memory.before?.inputs ?? [])
      left.set(input.name, [...(left.get(input.name) ?? []), filledBefore(input, page)]);
    return left;
  });
  const { document, context, node } = self;
  const givenIn = () => namesRead(self.now(), givenBy);
  const terms = {
    given: () => givenBy(self.now()),
    write,
    document,
    isSaid: () => givenIn().some((name) => document?.[name] !== undefined),
    isNameless: identity === undefined,
    isText,
    isSecret,
  };
  const { value: input } = useLasting('inputs', { identity, context, node }, () => new Input(page, terms), {
    isTouched: ({ deed }) => deed !== undefined,
    givenBy: givenIn,
  });
  input.terms = terms;
  useLayoutEffect(() => input.show(), [input]);
  return input;
}

/** An input that the shopper had set before the app was gone. */
function filledBefore({ value, seen, deed }: FilledInput, page: NodeScope): Input<unknown> {
  const input = new Input(page, { given: () => seen, write: () => ({}), document: undefined, isSaid: () => false });
  input.set(value, deed);
  return input;
}

/** What is read of the properties, by name. */
function namesRead<P>(properties: P, read: (properties: P) => unknown): readonly string[] {
  const names = new Set<string>();
  const note = (from: object, name: string | symbol) => {
    if (typeof name === 'string') names.add(name);
    return Reflect.get(from, name);
  };
  read(new Proxy(properties as object, { get: note }) as P);
  return [...names];
}
