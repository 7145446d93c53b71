import { useEffectEvent, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';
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
  }: { readonly identity?: string | undefined; readonly isText?: boolean } = {},
): Input<T> {
  const page = useNodeScope();
  const { document, context, node } = self;
  const read = () => namesRead(self.now(), givenBy);
  const terms = {
    given: () => givenBy(self.now()),
    write,
    document,
    isSaid: () => read().some((name) => document?.[name] !== undefined),
    isNameless: identity === undefined,
    isText,
  };
  const make = () => new Input(page, terms);
  // Without a name it is known by all that the document says of it besides what it holds.
  const nameless = () => [node?.type, { ...document, ...Object.fromEntries(read().map((name) => [name, null])) }];
  const name = JSON.stringify([identity ?? nameless(), context?.id]);
  const left = page.memory.keep('inputs', () => new Set<Left<T>>());
  const [input, setInput] = useState(() => [...left].find((other) => other.name === name)?.input ?? make());
  input.terms = terms;
  const latest = useRef(input);
  const arrive = useEffectEvent(() => {
    // Fields that are numbered by their rows have another name when one above them has gone, and are the same ones.
    if (take(left, (other) => other.input === latest.current)) return;
    const before = take(left, (other) => other.name === name);
    // It has moved within one drawing, or another one of that name was quicker.
    if (before || input.isShown) setInput(before ?? make());
  });
  useLayoutEffect(() => {
    arrive();
    return () => {
      const last = { name, input: latest.current };
      left.add(last);
      // What nobody has set is in the document. By then it has come back if it has only another name.
      queueMicrotask(() => last.input.deed ?? left.delete(last));
    };
  }, [left, name]);
  useLayoutEffect(() => {
    latest.current = input;
    return input.show();
  }, [input]);
  return input;
}

/** An input that has gone from the screen. */
interface Left<T> {
  readonly name: string;
  readonly input: Input<T>;
}

/** The first to go is the first to come back. */
function take<T>(left: Set<Left<T>>, isMeant: (other: Left<T>) => boolean): Input<T> | undefined {
  for (const other of left) {
    if (!isMeant(other)) continue;
    left.delete(other);
    return other.input;
  }
  return undefined;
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
