import { useEffectEvent, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';
import type { JsonMap } from '../records/kinds';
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
  const terms = {
    given: () => givenBy(self.now()),
    write,
    document: self.document,
    isSaid: () => gives(self.document, self.now(), givenBy),
    isNameless: identity === undefined,
    isText,
  };
  const make = () => new Input(page, terms);
  const name = identity === undefined ? self.document : JSON.stringify([identity, self.context?.id]);
  /** The inputs of that name that have gone from the screen, the first to go at the front. */
  const left = name === undefined ? undefined : page.memory.keep(name, (): Input<T>[] => []);
  const [input, setInput] = useState(() => left?.[0] ?? make());
  input.terms = terms;
  const latest = useRef(input);
  const arrive = useEffectEvent(() => {
    if (left?.includes(input)) left.splice(left.indexOf(input), 1);
    // It has moved within one drawing, or another one of that name was quicker.
    else if (left?.length || input.isShown) setInput(left?.shift() ?? make());
  });
  const leftBefore = useRef<Input<T>[]>(undefined);
  useLayoutEffect(() => {
    // Fields that are numbered by their rows have another name when one above them has gone, and are the same ones.
    const index = leftBefore.current?.indexOf(latest.current) ?? -1;
    if (index >= 0) leftBefore.current?.splice(index, 1);
    else arrive();
    leftBefore.current = left;
    return () => void left?.push(latest.current);
  }, [left]);
  useLayoutEffect(() => {
    latest.current = input;
    return input.show();
  }, [input]);
  return input;
}

/** Whether the document itself says what is read of the properties. */
function gives<P>(document: JsonMap | undefined, properties: P, read: (properties: P) => unknown): boolean {
  let isSaid = false;
  const note = (from: object, name: string | symbol) => {
    isSaid ||= typeof name === 'string' && document?.[name] !== undefined;
    return Reflect.get(from, name);
  };
  read(new Proxy(properties as object, { get: note }) as P);
  return isSaid;
}
