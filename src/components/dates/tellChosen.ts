import type { Trigger } from '../../engine/nodes/settle';
import type { Chosen } from './chosen';
import { type Day, toText } from './day';

interface Actions {
  readonly onDaySelected?: Trigger | undefined;
  readonly onRangeSelected?: Trigger | undefined;
}

interface Names {
  readonly day: string;
  readonly start: string;
  readonly end: string;
}

/** Runs the action that waits for a day or a range. Each component has its own names for what it sends. */
export function tellChosen({ day, start, end }: Chosen, { onDaySelected, onRangeSelected }: Actions, names: Names) {
  if (day !== undefined) return onDaySelected?.({ [names.day]: toText(day) }, toText(day));
  const range = { [names.start]: textOf(start), [names.end]: textOf(end) };
  onRangeSelected?.(range, JSON.stringify(range));
}

function textOf(day: Day | undefined): string | null {
  return day === undefined ? null : toText(day);
}
