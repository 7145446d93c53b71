/*
 * Draws small hand-written documents with `drawNodes` and compares two things: the text that ends
 * up on the screen, and the problems reported on the way, turned into text by `formatProblem`.
 * Most of the documents are broken on purpose, so the tests pin down how little of a page is lost
 * and how often a fault is reported. Others change the state, a component's code or the stored
 * templates after the first drawing. The tests share `drawn`: a test assigns it, and the hook
 * removes it afterwards.
 */
import { flushSync } from 'react-dom';
import { afterEach, expect, test } from 'vitest';
import { components, type Drawn, drawNodes } from '../../components/testing';
import type { DrawnComponent } from './componentRegistry';
import { formatProblem } from './nodeScope';
import { addOrReplaceTemplatesAndNotify, StoredTemplate } from './templates';

let drawn: Drawn;
afterEach(() => drawn.remove());

/**
 * Takes any value, so that a test can pass null, a binding or a template variable where a string
 * belongs.
 */
const text = (text: unknown, more = {}) => ({ type: 'text', parameters: { text, ...more } });
/** A node with a property that is bound to a state entry, and the state with this value. */
const bound = (type: string, property: string, value: unknown, id: string | null = 'page') => {
  // What the document itself gives, next to the state's value. Node properties get both `value`
  // and `values`, so the helper serves a single child as well as a list. With null in the state,
  // "written" is what appears.
  const written = property === 'text' ? { value: 'written' } : { value: text('written'), values: [text('written')] };
  // A null `id` stays null here, because a default parameter replaces only undefined. One row
  // below relies on that to get a context without an id.
  const context = { id, contextData: [{ path: 'entry', value }] };
  return { type, parameters: { context, [property]: { ...written, reactivePath: 'entry' } } };
};
const column = (...children: unknown[]) => ({ type: 'column', parameters: { children } });

// `problem` needs to be just a part of the message. The type "constructor" has a row because
// looking it up in a plain object would find an inherited function instead of nothing.
test.each<[what: string, node: unknown, problem: string]>([
  ['an unknown type', { type: 'hologram', key: 'a' }, 'hologram "a": There is no component of the type "hologram".'],
  ['no type', { parameters: {} }, 'a node without a type: There is no component of the type "".'],
  ['the name of an object method as its type', { type: 'constructor' }, 'constructor: There is no component'],
  ['a missing required property', { type: 'text', key: 'a' }, 'text "a": Required keys are missing: text.'],
  ['a property of the wrong type', text(null), 'text, text: Expected a string, found null.'],
  [
    'parameters that are no object',
    { type: 'text', parameters: ['Hi'] },
    'text, parameters: Expected an object, found an array.',
  ],
  ['a type that is no string', { type: [] }, 'a node without a type, type: Expected a string, found an array.'],
])('a node with %s is left out and reported once, and its siblings are drawn', (_, node, problem) => {
  drawn = drawNodes([column(text('before'), node, text('after'))]);
  expect(drawn.element.textContent).toBe('beforeafter');
  // A list with one entry also checks the count: a second report of the same node would fail the
  // test.
  expect(drawn.problems.map(formatProblem)).toEqual([expect.stringContaining(problem)]);
});

// `shown` leaves out the full stop that the test draws after the node. An empty `problems` means
// that the input is accepted without any report.
test.each<[what: string, node: unknown, shown: string, problems: string[]]>([
  ['a null in a list of children', column(text('a'), null, text('b')), 'ab', ['Expected an object, found null.']],
  ['a list among children', column(text('a'), [text('b'), [text('c')]]), 'abc', []],
  ['a child for which the state has a list', bound('center', 'child', [text('first'), text('second')]), 'first', []],
  ['a child for which the state has an empty list', bound('center', 'child', []), '', []],
  ['children for which the state has null', bound('column', 'children', null), 'written', []],
  [
    'an original price that is a list',
    {
      type: 'price',
      parameters: { defaultPrice: { type: 'priceValue', parameters: { price: 11.5, originalPrice: [] } } },
    },
    '11.5',
    ['price, defaultPrice.originalPrice: Expected a string, found an array.'],
  ],
  [
    'a delivery place without a name',
    {
      type: 'selectPoc',
      parameters: { children: [{ parameters: { id: 1, poc: 'Home' } }, { parameters: { id: 2, poc: {} } }] },
    },
    'Home',
    ['selectPoc, children.1.poc: Expected a string, found an object.'],
  ],
  [
    'a maximum height that is no number',
    { type: 'container', parameters: { constraints: { maxWidth: '300', maxHeight: 'low' }, child: text('Order') } },
    'Order',
    ['container, constraints.maxHeight: Expected a number, found a string.'],
  ],
  [
    'an alert button without an action',
    { type: 'alerts', parameters: { message: 'Refused. ', actions: [{ text: 'Lost' }, { text: 'Pay', onTap: {} }] } },
    'Refused. Pay',
    ['alerts, actions.0: Required keys are missing: onTap.'],
  ],
  ['the same error in each row', column(text(null), text(null)), '', ['text, text: Expected a string, found null.']],
  ['a context without an id', bound('text', 'text', 'from the state', null), 'from the state', []],
  [
    'a form whose state starts with null',
    { ...bound('form', 'children', null), context: { id: 'form', contextData: [{ path: 'value', value: null }] } },
    'written',
    [],
  ],
])('%s leaves the rest of the page intact', (_, node, shown, problems) => {
  // The full stop is a sibling that must survive. For an empty `shown`, the expected text is just
  // ".", which tells a missing node from a page that wasn't drawn.
  drawn = drawNodes([column(node, text('.'))]);
  expect(drawn.element.textContent).toBe(`${shown}.`);
  expect(drawn.problems.map(formatProblem)).toEqual(problems.map((problem) => expect.stringContaining(problem)));
});

// Two properties are bound to the same entry, so one value can suit one and not the other: "many"
// is a valid text but no valid `maxLines`. The first text then still shows "Hi", without its
// limit, which gives "Himany".
test('a value of the page’s state with the wrong type is left out and reported once, and later values are drawn', () => {
  const context = { id: 'page', contextData: [{ path: 'entry', value: 1 }] };
  const binding = { value: 1, reactivePath: 'entry' };
  const nodes = [
    text('Hi', { maxLines: binding, context: { id: 'page' } }),
    text(binding, { context: { id: 'page' } }),
  ];
  drawn = drawNodes([{ type: 'column', parameters: { context, children: nodes } }]);
  // `flushSync` makes React update the page before it returns, so the text can be checked right
  // after each value without waiting.
  const set = (value: unknown) => flushSync(() => drawn.states.findOrCreateDeclaredState('page')?.set('entry', value));
  for (const [value, shown] of [
    ['many', 'Himany'],
    [[], 'Hi'],
    [2, 'Hi2'],
    [{}, 'Hi'],
    [null, 'Hi'],
    [3, 'Hi3'],
  ]) {
    set(value);
    expect(drawn.element.textContent).toBe(shown);
  }
  // Several of the six values are wrong, but each property is reported once, with its first error:
  // `maxLines` for "many", `text` for the empty list. The later object adds nothing.
  expect(drawn.problems.map(formatProblem)).toEqual([
    'text, maxLines: Expected an integer, found a string.',
    'text, text: Expected a string, found an array.',
  ]);
});

test('the previous node stays visible until the code for its replacement is loaded', async () => {
  const lateComponents = { late: components.findLoaded('text') as DrawnComponent };
  // The promise's callback runs immediately and replaces this function, so the call further down
  // really ends the loading.
  let finishLoading = () => {};
  const loading = new Promise<typeof lateComponents>((resolve) => {
    finishLoading = () => resolve(lateComponents);
  });
  // The type "late" borrows the text component, which is already loaded. The test alone decides
  // when its code arrives.
  components.addLazy(['late'], () => loading);
  drawn = drawNodes([text('before')]);
  const before = drawn.element.firstElementChild;
  drawn.redraw([{ type: 'late', parameters: { text: 'after' } }]);
  expect([drawn.element.textContent, drawn.element.firstElementChild]).toEqual(['before', before]);
  finishLoading();
  await expect.poll(() => drawn.element.textContent).toBe('after');
});

// The parameters decide what counts as containing itself. The outer node draws "a"; its first
// inner node would get "a" again and is stopped. The second gets "b", so it is drawn once, and
// both nodes inside it would repeat "b". The result is "ab".
test.each([false, true])(
  'a template that contains itself is reported, and the rest of it is drawn (with enableTemplates: %s)',
  (enableTemplates) => {
    const identity = { name: 'branch', version: '1' };
    const templateNode = (leaf: unknown) => ({ key: 'branch', template: { identity, parameters: [{ leaf }] } });
    const leaf = { templateVariableName: 'leaf', value: '-' };
    const node = { ...column(text(leaf), templateNode(leaf), templateNode('b')), enableTemplates };
    const templates = [StoredTemplate.read({ identity, value: node })];
    drawn = drawNodes([templateNode('a')], { templates });
    expect(drawn.element.textContent).toBe('ab');
    expect(drawn.find('branch_0')).toBeTruthy();
    // Comparing sets ignores how often the message occurs, since the recursion is stopped in more
    // than one place.
    expect(new Set(drawn.problems.map(formatProblem))).toEqual(
      new Set(['a node without a type "branch": The template "branch" contains itself.']),
    );
  },
);

// Comparing parameters can't end this recursion, because they differ at each level: `all` holds
// two copies of the previous value, so 1, 2, 4 and, after 20 levels, over a million. It has to be
// stopped before that size is reached.
test('a template that contains itself with parameters that double each time is stopped, and the page still works', () => {
  const identity = { name: 'branch', version: '1' };
  const all = { templateVariableName: 'all' };
  const again = { template: { identity, parameters: [{ all: { first: all, second: all } }] } };
  const templates = [StoredTemplate.read({ identity, value: column(again) })];
  drawn = drawNodes([{ template: { identity, parameters: [{ all: {} }] } }, text('below')], { templates });
  expect(drawn.element.textContent).toBe('below');
  expect(drawn.problems.map(formatProblem)).toEqual(['a node without a type: The template "branch" contains itself.']);
});

test('a node appears as soon as its template is stored', async () => {
  const identity = { name: 'card', version: '2' };
  const templates: StoredTemplate[] = [];
  drawn = drawNodes([text('above'), { key: 'offer', template: { identity, parameters: [{}] } }], { templates });
  expect(drawn.element.textContent).toBe('above');
  // Another template with the same version must not fill the gap: only the name differs from the
  // one that the node asks for.
  addOrReplaceTemplatesAndNotify(templates, [
    StoredTemplate.read({ identity: { name: 'row', version: '2' }, value: text('row') }),
  ]);
  addOrReplaceTemplatesAndNotify(templates, [StoredTemplate.read({ identity, value: text('card') })]);
  await expect.poll(() => drawn?.element.textContent).toBe('abovecard');
  // The count covers the whole test, so storing either template must not cause another report.
  expect(drawn.problems).toHaveLength(1);
});

// The key contains markup too, so the search for `img` and `b` elements covers keys as well as
// texts. All three nodes share that key, and none may displace another.
test('HTML in texts is shown as text, and nodes with the same key are all drawn', () => {
  const nodes = ['<img src="x">', '<b>', '__proto__'].map((words) => ({ ...text(words), key: '"><b>' }));
  drawn = drawNodes(nodes);
  expect(drawn.element.textContent).toBe('<img src="x"><b>__proto__');
  expect(drawn.element.querySelector('img, b')).toBeNull();
});
