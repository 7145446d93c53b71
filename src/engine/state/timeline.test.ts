import { expect, test } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextState } from './contextState';
import { Deed, type Moment, Timeline } from './timeline';

/** Calls before, with and after a shopper's change of a count from 0 to 3. */
function change(told: 'by its own call' | 'along with another' | 'not') {
  const timeline = new Timeline();
  const context = (count: number) => NodeContext.read({ id: 'row', contextData: [{ path: 'count', value: count }] });
  const state = new ContextState(context(0), undefined, timeline);
  state.start(context(0));
  const before = timeline.ask(false, []);
  const deed = new Deed();
  state.set('count', 3, deed);
  const along = told === 'along with another' ? [deed] : [];
  const order = timeline.ask(true, along, told === 'by its own call' ? deed : undefined);
  const meanwhile = timeline.ask(false, []);
  order.end(false);
  timeline.answer(order);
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

test.each<
  [
    told: Parameters<typeof change>[0],
    moment: 'before' | 'order' | 'meanwhile' | 'after' | 'tap',
    again: number,
    news: number,
  ]
>([
  ['by its own call', 'before', 3, 3],
  ['by its own call', 'order', 0, 5],
  ['by its own call', 'meanwhile', 3, 3],
  ['by its own call', 'after', 0, 5],
  ['by its own call', 'tap', 3, 5],
  ['along with another', 'meanwhile', 3, 3],
  ['along with another', 'order', 0, 5],
  ['along with another', 'after', 0, 5],
  ['not', 'before', 3, 3],
  ['not', 'order', 3, 5],
  ['not', 'after', 3, 5],
])(
  'a count that the shopper has changed (told %s) after a document of "%s" that says the old one, or a new one',
  (told, moment, again, news) => {
    expect([change(told).declare(moment, 0), change(told).declare(moment, 5)]).toEqual([again, news]);
  },
);
