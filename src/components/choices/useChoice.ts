import { useEffect, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { PageForm } from '../../engine/pages/form';
import { type Listener, Listeners } from '../../engine/state/listeners';
import { equal } from '../../records/values';

/**
 * What the shopper has chosen in one control. It counts from the tap on, not from the next drawing: the request that
 * the tap sends carries it already.
 */
export class Choice<T> {
  private chosen: T;
  private readonly listeners = new Listeners();

  constructor(
    private given: T,
    before?: Choice<T>,
  ) {
    this.chosen = before && equal(before.given, given) ? before.chosen : given;
  }

  readonly current = (): T => this.chosen;

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  choose(value: T): void {
    this.chosen = value;
    this.listeners.tell();
  }

  /** What the document or the page's state gives counts when it changes, and not each time that it is drawn. */
  follow(given: T): void {
    if (equal(this.given, given)) return;
    this.given = given;
    this.chosen = given;
  }
}

/** The choices of controls that are off the screen for now, such as those in a closed tray. */
const left = new WeakMap<PageForm, Map<string, Choice<unknown>>>();

/** Begins with what is given. The shopper's choice then stays until something else is given. */
export function useChoice<T>(given: T, { root, context }: Self): Choice<T> {
  const { form } = useNodeScope();
  const key = root['data-testid'];
  const name = key && JSON.stringify([key, context?.id]);
  const [choice] = useState(() => new Choice(given, name ? (left.get(form)?.get(name) as Choice<T>) : undefined));
  choice.follow(given);
  useSyncExternalStore(choice.subscribe, choice.current);
  useEffect(() => {
    if (!name) return;
    const others = left.get(form) ?? new Map<string, Choice<unknown>>();
    left.set(form, others);
    return () => void others.set(name, choice as Choice<unknown>);
  }, [form, name, choice]);
  return choice;
}
