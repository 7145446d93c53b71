import { expect, test } from 'vitest';
import { NodeContext } from '../nodes/node';
import { ContextState } from './contextState';
import { Edit, type Source, Timeline } from './timeline';

/** Calls before, with and after a shopper's change of a count from 0 to 3. */
function change(told: 'by its own call' | 'along with another' | 'not') {
  const timeline = new Timeline();
  const context = (count: number) => NodeContext.read({ id: 'row', contextData: [{ path: 'count', value: count }] });
  const state = new ContextState(context(0), undefined, timeline);
  state.applyStartValuesUnlessChanged(context(0));
  const before = timeline.startRoundTrip(false, []);
  const edit = new Edit();
  state.set('count', 3, edit);
  const along = told === 'along with another' ? [edit] : [];
  const order = timeline.startRoundTrip(true, along, told === 'by its own call' ? edit : undefined);
  const meanwhile = timeline.startRoundTrip(false, []);
  order.markAnswered(false);
  timeline.noteAnswer(order);
  const moments = { before, order, meanwhile, after: timeline.startRoundTrip(false, []), tap: new Edit() };
  return {
    /** The count when a document of that moment has declared another one. */
    declare(moment: keyof typeof moments, count: number) {
      const source: Source = moments[moment];
      timeline.drawWithSource(source, undefined, () => state.applyStartValuesUnlessChanged(context(count)));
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
