import { flushSync } from 'react-dom';
import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawNodes } from '../../components/testing';
import { problemText } from './scope';

let drawn: Drawn;
afterEach(() => drawn.remove());

const text = (text: unknown, more = {}) => ({ type: 'text', parameters: { text, ...more } });
const column = (...children: unknown[]) => ({ type: 'column', parameters: { children } });

test.each<[what: string, node: unknown, problem: string]>([
  ['an unknown type', { type: 'hologram', key: 'a' }, 'hologram "a": There is no component of the type "hologram".'],
  ['no type', { parameters: {} }, 'a node without a type: There is no component of the type "".'],
  ['a type that is no word for a component', { type: 'constructor' }, 'constructor: There is no component'],
  ['a missing key', { type: 'text', key: 'a' }, 'text "a": Required keys are missing: text.'],
  ['a wrong kind', text(null), 'text, text: Expected a text, found nothing.'],
  [
    'parameters that are no map',
    { type: 'text', parameters: ['Hi'] },
    'text, parameters: Expected a map, found a list.',
  ],
  ['a type that is no text', { type: 5 }, 'a node without a type, type: Expected a text, found a number.'],
])('%s makes an empty box and one report, and its siblings live', (_, node, problem) => {
  drawn = drawNodes([column(text('before'), node, text('after'))]);
  expect(drawn.element.textContent).toBe('beforeafter');
  expect(drawn.problems.map(problemText)).toEqual([expect.stringContaining(problem)]);
});

test('a node that can’t take a value of the page’s state comes back with the next value', () => {
  const context = { id: 'page', contextData: [{ path: 'lines', value: 1 }] };
  const bound = { maxLines: { value: 1, reactivePath: 'lines' }, context: { id: 'page' } };
  drawn = drawNodes([{ type: 'column', parameters: { context, children: [text('Hi', bound)] } }]);
  const set = (value: unknown) => flushSync(() => drawn.states.find('page')?.set('lines', value));

  set('many');
  expect(drawn.element.textContent).toBe('');
  expect(drawn.problems.map(problemText)).toEqual(['text: Expected a whole number, found a text.']);
  set(2);
  expect(drawn.element.textContent).toBe('Hi');
  expect(drawn.problems).toHaveLength(1);
});

test('texts never become elements, and nodes with the same key stay apart', () => {
  const nodes = ['<img src="x">', '<b>', '__proto__'].map((words) => ({ ...text(words), key: '"><b>' }));
  drawn = drawNodes(nodes);
  expect(drawn.element.textContent).toBe('<img src="x"><b>__proto__');
  expect(drawn.element.querySelector('img, b')).toBeNull();
});
