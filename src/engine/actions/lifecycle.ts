import { equal } from '../../records/values';
import type { ActionItem, ActionResult } from './response';

const moments = [
  'onAppPaused',
  'onAppResumed',
  'onPagePaused',
  'onPageResumed',
  'onPageClosed',
  'onPagePopped',
] as const;
export type LifecycleMoment = (typeof moments)[number];

/** The actions that a page runs when it or the app goes away or comes back, gathered from its answers. */
export class LifecycleActions {
  private readonly actions = new Map<LifecycleMoment, ActionItem[]>(moments.map((moment) => [moment, []]));

  /** Adds what an answer asks for. An action that is there already is not added again. */
  add(result: Pick<ActionResult, LifecycleMoment>): void {
    for (const [moment, known] of this.actions) {
      for (const item of result[moment]) {
        if (!known.some((other) => equal(other, item))) known.push(item);
      }
    }
  }

  at(moment: LifecycleMoment): readonly ActionItem[] {
    return this.actions.get(moment) ?? [];
  }
}
