import { expect, test } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextState } from './contextState';
import { Deed, type Moment, Timeline } from './timeline';

/** Calls before, with and after a shopper's change of a count from 0 to 3. */
function change(isTold: boolean) {
  const timeline = new Timeline();
  const context = (count: number) => NodeContext.read({ id: 'row', contextData: [{ path: 'count', value: count }] });
  const state = new ContextState(context(0), undefined, timeline);
  state.start(context(0));
  const before = timeline.ask(false, []);
  const deed = new Deed();
  state.set('count', 3, deed);
  const order = timeline.ask(true, isTold ? [deed] : []);
  const meanwhile = timeline.ask(false, []);
  timeline.answer(order, false);
  const moments = { before, order, meanwhile, after: timeline.ask(false, []), tap: new Deed() };
  return {
    /** The count when a document of that moment has declared another one. */
    declare(moment: keyof typeof moments, count: number) {
      const source: Moment = moments[moment];
      timeline.draw(source, undefined, () => state.start(context(count)));
      return state.get('count');
    },
  };
}

test.each<[isTold: boolean, moment: 'before' | 'order' | 'meanwhile' | 'after' | 'tap', again: number, news: number]>([
  [true, 'before', 3, 3],
  [true, 'order', 0, 5],
  [true, 'meanwhile', 3, 3],
  [true, 'after', 0, 5],
  [true, 'tap', 3, 5],
  [false, 'before', 3, 3],
  [false, 'order', 3, 5],
  [false, 'after', 3, 5],
])(
  'a count that the shopper has changed (told: %s) after a document of "%s" that says the old one, or a new one',
  (isTold, moment, again, news) => {
    expect([change(isTold).declare(moment, 0), change(isTold).declare(moment, 5)]).toEqual([again, news]);
  },
);
