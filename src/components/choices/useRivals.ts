import { useEffect, useId } from 'react';
import { useNodeScope } from '../../engine/nodes/component';
import type { PageForm } from '../../engine/pages/form';
import type { Choice } from './useChoice';

interface Rivals {
  /** What the browser knows them by. */
  readonly name: string;
  /** Those off the screen, too: one in a closed tray may come back. */
  readonly choices: Set<Choice<boolean>>;
}

const found = new WeakMap<PageForm, Map<string, Rivals>>();

/** Options without a group of which the page sends one value: only one of them is chosen. */
export function useRivals(formId: string, choice: Choice<boolean>) {
  const { form } = useNodeScope();
  const name = useId();
  const known = found.get(form) ?? new Map<string, Rivals>();
  found.set(form, known);
  // Without a name of their own they have nothing in common.
  const rivals = known.get(formId || name) ?? { name, choices: new Set() };
  known.set(formId || name, rivals);
  useEffect(() => void rivals.choices.add(choice), [rivals, choice]);
  return {
    name: rivals.name,
    beat() {
      for (const other of rivals.choices) if (other !== choice && other.current()) other.choose(false);
    },
  };
}
