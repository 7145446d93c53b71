import { useEffect, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { PageForm } from '../../engine/pages/form';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { equal } from '../../records/values';

/**
 * What the shopper has chosen in one control. It counts from the tap on, not from the next drawing: the request that
 * the tap sends carries it already. What is given counts in the same way, each time that it changes.
 */
export class Choice<T> {
  private seen: T;
  private chosen: T;
  private readonly listeners = new Listeners();

  constructor(
    public given: () => T,
    before?: Choice<T>,
  ) {
    this.seen = given();
    this.chosen = before && equal(before.seen, this.seen) ? before.chosen : this.seen;
  }

  readonly current = (): T => {
    const now = this.given();
    if (!equal(now, this.seen)) {
      this.seen = now;
      this.chosen = now;
    }
    return this.chosen;
  };

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  choose(value: T): void {
    this.chosen = value;
    this.listeners.tell();
  }
}

/** The choices of controls that are off the screen for now, such as those in a closed tray. */
const left = new WeakMap<PageForm, Map<string, Choice<unknown>>>();

/**
 * Begins with what the document or the page's state gives. The shopper's choice then stays until that gives something
 * else.
 */
export function useChoice<P, T>(self: Self<P>, givenBy: (properties: P) => T): Choice<T> {
  const { form } = useNodeScope();
  const key = self.root['data-testid'];
  const name = key && JSON.stringify([key, self.context?.id]);
  const given = () => givenBy(self.now());
  const [choice] = useState(() => new Choice(given, name ? (left.get(form)?.get(name) as Choice<T>) : undefined));
  choice.given = given;
  useSyncExternalStore(choice.subscribe, choice.current);
  useEffect(() => {
    if (!name) return;
    const others = left.get(form) ?? new Map<string, Choice<unknown>>();
    left.set(form, others);
    return () => void others.set(name, choice as Choice<unknown>);
  }, [form, name, choice]);
  return choice;
}
