import { expect, test } from 'vitest';
import { ResponseChecker } from './advice';

const order = {
  id: 'order',
  contextData: [
    { path: 'size', value: 'Large' },
    { path: 'price', value: 9 },
  ],
};
const reload = (forceUpdate: string) => ({ type: 'get', url: '/api/menu', parameters: { forceUpdate } });
const set = (targetId: string, path: unknown, operation = 'set', value = 'secret') => ({
  type: 'button',
  parameters: {
    text: 'Small',
    onTap: { type: 'internal', reactions: [{ targetId, path, expression: { operation, value } }] },
  },
});

const calculate = (...mathematicalReactions: object[]) => ({
  type: 'button',
  parameters: { text: '', onTap: { type: 'internal', mathematicalReactions } },
});
const double = { targetId: 'order', path: 'price', operation: 'multiply', value: 2 };
const half = { operation: 'divide', value: 2 };
const isLarge = { targetId: 'order', path: 'size', operation: 'eq', value: 'Large' };

test.each<[what: string, node: object, advice: string[]]>([
  ['no mistake', { type: 'text', key: 'size', parameters: { text: 'Large', context: order, padding: 8 } }, []],
  [
    'a property beside the parameters',
    { type: 'text', text: 'secret' },
    ['text: "text" is ignored here. Move it into "parameters".'],
  ],
  [
    'an unknown property',
    { type: 'text', key: 'a', parameters: { txt: 'secret' } },
    ['text "a": There is no property "txt".'],
  ],
  [
    'a form, whose properties may also be outside the parameters',
    { type: 'form', crossAxisAlignment: 'stretch', parameters: { children: [], padding: '16px', txt: 'secret' } },
    ['form: There is no property "txt".', 'form: "padding" has an invalid value: "16px".'],
  ],
  [
    'several nodes where only one is allowed',
    { type: 'tray', parameters: { child: [{ type: 'spacer' }], content: [{ type: 'spacer' }, { type: 'spacer' }] } },
    ['tray: "content" takes a single node, but has 2. Only the first is drawn. Put all of them into a "column".'],
  ],
  [
    'an unknown colour',
    { type: 'text', parameters: { text: '', color: 'secret' } },
    ['text: "color" has an invalid value: "secret".'],
  ],
  ['a value of a wrong type, which the app itself reports', { type: 'text', parameters: { text: ['secret'] } }, []],
  [
    'an unknown property in a style',
    { type: 'button', parameters: { text: '', styleOverrides: { colour: 'secret' } } },
    ['button, styleOverrides: There is no property "colour".'],
  ],
  [
    'a text that follows a state, without a state',
    { type: 'text', parameters: { text: { value: 'secret', reactivePath: 'size' } } },
    ['text: "text" has a "reactivePath", but the node has no "context". Add one.'],
  ],
  [
    'a text that follows an unknown entry',
    { type: 'text', parameters: { text: { value: 'secret', reactivePath: 'sice' }, context: order } },
    ['text: "text" follows the entry "sice", but the state has no such entry.'],
  ],
  [
    'a property that can’t follow a state',
    { type: 'optionSelect', parameters: { enabled: { value: true, reactivePath: 'size' }, context: order } },
    ['optionSelect: "enabled" can\'t have a "reactivePath". Only its "value" counts.'],
  ],
  [
    'an invalid value for a property that also exists in an older format',
    { type: 'badge', parameters: { text: 'New', color: 'secret' } },
    ['badge: "color" has an invalid value: "secret".'],
  ],
  [
    'properties of an older format that have no effect there',
    {
      type: 'column',
      parameters: {
        children: [
          { type: 'toggle', parameters: { formId: 'secret', label: 'News' } },
          { type: 'iconButton', parameters: { icon: { iconName: 'plus' }, semanticLabel: 'secret' } },
          { type: 'topNavigation', parameters: { title: '', backgroundColor: 'secret' } },
          { type: 'inputText', parameters: { label: '', backgroundColor: 'secret' } },
          { type: 'search', parameters: { placeHolder: 'secret' } },
        ],
      },
    },
    [
      'toggle: There is no property "formId".',
      'iconButton: There is no property "semanticLabel".',
      'topNavigation: There is no property "backgroundColor".',
      'inputText: There is no property "backgroundColor".',
      'search: There is no property "placeHolder".',
    ],
  ],
  [
    'properties that only a field with one line has',
    {
      type: 'inputText',
      key: 'note',
      parameters: {
        placeHolder: '',
        enabled: true,
        maxLines: 4,
        onBlur: reload(''),
        validators: [{ required: 'secret' }],
      },
    },
    ['onBlur', 'validators'].map((key) => `inputText "note", drawn as "inputTextArea": There is no property "${key}".`),
  ],
  [
    'properties of an older format that have an effect or repeat the default',
    {
      type: 'column',
      parameters: {
        children: [
          { type: 'topNavigation', parameters: { title: '', backgroundColor: 'blue_500' } },
          { type: 'flatButton', parameters: { text: '', action: { url: '/menu' } } },
          { type: 'inputText', parameters: { label: '', border: true } },
        ],
      },
    },
    [],
  ],
  [
    'a gap as high as the screen',
    {
      type: 'row',
      parameters: {
        children: [
          { type: 'sizedBox', key: 'gap', parameters: { width: 8 } },
          { type: 'sizedBox', parameters: { width: 8, height: 0 } },
          { type: 'container', parameters: { height: 60, child: { type: 'sizedBox', parameters: { width: 8 } } } },
        ],
      },
    },
    ['sizedBox "gap": "height" is missing, so the box is as high as the screen.'],
  ],
  [
    'an unknown space',
    { type: 'text', parameters: { text: '', padding: 'qx-space-3', paddingTop: '0' } },
    ['text: "padding" has an invalid value: "qx-space-3".'],
  ],
  [
    'an unknown icon',
    { type: 'listItem', parameters: { text: '', leadingIcon: { iconName: 'croissant' } } },
    ['There is no icon "croissant".'],
  ],
  [
    'a reaction that calculates',
    set('order', 'size', 'sum'),
    ['"sum" can\'t change an entry. Calculate in "mathematicalReactions", and store the result with "set".'],
  ],
  [
    'an unknown entry as an operand',
    set('order', 'price', 'set', '[path:prize]'),
    ['The state "order" has no entry "prize".'],
  ],
  [
    'names that are numbers in one place and texts in the other',
    {
      type: 'column',
      parameters: {
        context: { id: 3, contextData: [{ path: 4, value: 'Large' }] },
        children: [
          { type: 'text', parameters: { text: 'old', nodeId: 12 } },
          { type: 'button', parameters: { text: '', onTap: { partialUpdates: [{ targetNodeId: '12', widget: {} }] } } },
          set('3', '4'),
        ],
      },
    },
    [],
  ],
  [
    'booleans as a database writes them',
    {
      type: 'column',
      parameters: {
        children: [
          { type: 'button', key: 'a', parameters: { text: '', disabled: '1' } },
          {
            type: 'button',
            key: 'b',
            parameters: {
              text: '',
              disabled: { value: false, reactivePath: 'sold' },
              context: { id: 'stock', contextData: [{ path: 'sold', value: 'True' }] },
            },
          },
          { type: 'button', key: 'c', parameters: { text: '', disabled: 'true', onTap: reload('yes') } },
          { type: 'button', key: 'd', parameters: { text: '', disabled: '', onTap: reload('True') } },
        ],
      },
    },
    [
      'button "a": "disabled" is "1", which counts as false. Send true or "true" instead.',
      'button "b": "disabled" is "True", which counts as false. Send true or "true" instead.',
      '/api/menu: "forceUpdate" is "yes", which counts as false. Send true or "true" instead.',
    ],
  ],
  [
    'calculations with texts that are not numbers',
    calculate(
      { targetId: 'order', path: 'price', operation: 'sum', value: '[path:size]', tempVarName: 'sum' },
      {
        targetId: 'order',
        path: 'price',
        operation: 'multiply',
        value: '[var:sum]',
        additionalOperations: [
          { operation: 'sum', value: '$12.50' },
          { operation: 'sum', value: null },
          { operation: 'sum', value: '3', tempVarName: 'all' },
        ],
      },
    ),
    ['The entry "size" is "Large"', '"value" is "$12.50"', '"value" is "null"'].map(
      (found) => `${found}, which is not a number. Calculations with it give 0.`,
    ),
  ],
  [
    'calculations whose last step has no name for the result',
    calculate(
      { ...double, tempVarName: 'a' },
      { ...double, additionalOperations: [{ ...half, tempVarName: 'b' }] },
      { ...double, tempVarName: 'c', additionalOperations: [{ ...half, tempVarName: 'd' }, half] },
    ),
    ['The last step of the calculation with "price" has no "tempVarName", so its result is lost.'],
  ],
  [
    'joined conditions, and one that is ignored',
    {
      type: 'text',
      parameters: {
        text: '',
        context: order,
        stateObservers: [
          {
            pathToListen: 'price',
            logicReactions: [
              { operation: 'or', additionalOperations: [isLarge, isLarge] },
              { operation: 'and', path: 'size', additionalOperations: [isLarge, isLarge] },
              { ...isLarge, additionalOperations: [isLarge] },
            ],
          },
        ],
      },
    },
    [
      '"and" ignores its "path". Put the conditions to join into "additionalOperations".',
      '"eq" ignores "additionalOperations". To join conditions, use "and" or "or".',
    ],
  ],
  [
    'placeholders where the app doesn’t replace them',
    {
      type: 'column',
      parameters: {
        children: [
          { type: 'text', parameters: { text: '$[path:price]' } },
          { type: 'text', parameters: { text: 'Allergies: [none]' } },
          set('order', 'size', 'set', '[path:size]'),
          set('order', 'size', 'set', 'Size: [var:size]'),
          { type: 'button', parameters: { text: '', onTap: { url: '/a', parameters: { size: '[path:size]' } } } },
        ],
      },
    },
    ['$[path:price]', 'Size: [var:size]', '[path:size]'].map(
      (text) =>
        `"${text}" is not replaced by a value. "[path:...]" and "[var:...]" work only as the whole "value" of an operation.`,
    ),
  ],
  [
    'radio groups in which nothing is selected',
    {
      type: 'column',
      parameters: {
        children: [
          [3, ['3', '4']],
          ['5', ['3', '4']],
          ['', ['3', '4']],
          ['5', ['3']],
          ['5', ['3', { value: '5', reactivePath: 'size' }]],
        ].map(([groupValue, values]) => ({
          type: 'radioGroup',
          parameters: {
            groupValue,
            context: order,
            radios: [values].flat().map((value) => ({ value, selectedValue: '', label: '' })),
          },
        })),
      },
    },
    ['radioGroup: "groupValue" is "5", but no radio button has this value, so none is selected.'],
  ],
  [
    'a text for a number',
    set('order', 'price'),
    ['The entry "price" stays as it is, because "secret" has another type.'],
  ],
  [
    'an update of a missing node',
    { type: 'button', parameters: { text: '', onTap: { partialUpdates: [{ targetNodeId: 'sum', widget: {} }] } } },
    ['No node has the "nodeId" "sum", so the update replaces nothing.'],
  ],
  ['an unknown state', set('ordr', 'size'), ['No page has had a state with the id "ordr".']],
  [
    'an action that sends an unknown state',
    { type: 'button', parameters: { text: '', onTap: { url: '/a', parameters: { fromContext: 'order, ordr' } } } },
    ['No page has had a state with the id "ordr".'],
  ],
  ['an entry whose name is not a text, which the app itself reports', set('order', ['size']), []],
  ['an unknown entry', set('order', 'sice'), ['The state "order" has no entry "sice".']],
  [
    'a route without its "/"',
    { type: 'button', parameters: { text: '', onTap: { url: 'home' } } },
    ['There is no route "home". Routes begin with "/".'],
  ],
  [
    'an openContainer that opens something else than a page',
    {
      type: 'openContainer',
      parameters: { closedChild: {}, openChild: { type: 'column', parameters: { children: [] } } },
    },
    ['openContainer, the page: There is no property "children".'],
  ],
  [
    'an unknown action',
    { type: 'button', parameters: { onTap: { url: 'action:cook' } } },
    ['There is no action "action:cook".'],
  ],
])('finds the mistakes in a document with %s', async (_, node, advice) => {
  const checker = new ResponseChecker();
  await checker.checkNextResponse({ render: [{ type: 'text', parameters: { text: '', context: order } }] });
  expect(await checker.checkNextResponse({ render: [{ type: 'page', body: [node] }] })).toEqual(advice);
});

const field = (key: string, formId: string, more: object = {}, type = 'inputText') => ({
  type,
  key,
  parameters: { formId, ...(type === 'inputText' && { label: key }), ...more },
});
const radio = (value: string) => ({
  type: 'radioGroup',
  parameters: { formId: 'slot', radios: [{ value, label: '' }] },
});
const sendChange = { type: 'post', url: '/api/keep' };

test.each<[what: string, body: object[], advice: string[]]>([
  [
    'in a form',
    [{ type: 'form', parameters: { children: [field('home', 'phone'), field('mobile', 'phone')] } }, field('a', 'b')],
    ['inputText "home" and inputText "mobile" have the same "formId" "phone". Only one of them is sent.'],
  ],
  [
    'that are options of one question',
    [field('a', 'slot', {}, 'optionSelect'), field('b', 'slot', {}, 'optionSelect')],
    [],
  ],
  ['that are options in separate rows', [radio('a'), radio('b')], []],
  ['that send each change at once', ['a', 'b'].map((key) => field(key, 'note', { onChanged: sendChange })), []],
  [
    'on the page and in a tray',
    [field('a', 'note'), { type: 'tray', parameters: { title: '', child: {}, content: field('b', 'note') } }],
    [],
  ],
  [
    'in tabs',
    [{ type: 'tabs', parameters: { titles: ['a', 'b'], contents: [field('a', 'note'), field('b', 'note')] } }],
    [],
  ],
  [
    'of which one replaces the other',
    [
      field('a', 'note', { nodeId: 'note' }),
      {
        type: 'button',
        parameters: {
          text: '',
          onTap: { partialUpdates: [{ targetNodeId: 'note', widget: field('b', 'note', { nodeId: 'note' }) }] },
        },
      },
    ],
    [],
  ],
])('checks fields with the same name %s', async (_, body, advice) => {
  const checker = new ResponseChecker();
  const page = { render: [{ type: 'page', body }] };
  expect(await checker.checkNextResponse(page)).toEqual(advice);
  expect(await checker.checkNextResponse(page)).toEqual(advice);
});

test('warns about an update whose node is missing or not unique', async () => {
  const checker = new ResponseChecker();
  const total = (key: string, more: object = { nodeId: 'total' }) => ({
    type: 'text',
    key,
    parameters: { text: '', ...more },
  });
  const page = (...body: object[]) => checker.checkNextResponse({ render: [{ type: 'page', body }] });
  const update = (widget: object, target: object = { nodeId: 'total' }) =>
    checker.checkNextResponse({ action: { partialUpdates: [{ ...target, widget }] } });
  const twins = 'text "top" and text "bottom" have the same "nodeId" "total". Only the last one is replaced.';
  const none = 'No node has the "nodeId" "total", so the update replaces nothing.';

  expect(await update(total('new'))).toEqual([none]);
  expect(await page(total('top'), total('bottom'))).toEqual([]);
  expect(await update(total('new'))).toEqual([twins]);
  expect(await page(total('top'))).toEqual([]);
  expect(await update(total('new'))).toEqual([]);
  expect(await update(total('new', {}))).toEqual([]);
  expect(await update(total('new'))).toEqual([none]);
  expect(await page(total('top'))).toEqual([]);
  const others = ['total', 'cart'].map((nodeId) => ({ targetNodeId: nodeId, widget: total('new', { nodeId }) }));
  expect(await checker.checkNextResponse({ action: { partialUpdates: others } })).toEqual([]);
  expect(await update(total('new'), {})).toEqual([
    'text "new": The update has no "targetNodeId". Add the "nodeId" of the node to replace.',
  ]);
});

test.each<[type: string, parameters: object, advice: string[]]>([
  [
    'quantity',
    { start: 12, end: 6 },
    ['quantity: "start" (12) is greater than "end" (6), so no amount can be chosen.'],
  ],
  ['quantityAdd', { start: '6' }, ['quantityAdd: "start" (6) is greater than "end" (5), so no amount can be chosen.']],
  [
    'scrollableQuantifier',
    { minCount: 11 },
    ['scrollableQuantifier: "minCount" (11) is greater than "maxCount" (10), so no amount can be chosen.'],
  ],
  [
    'quantity',
    { start: 6, initialValue: 2 },
    ['quantity: "initialValue" (2) is less than "start" (6), the smallest possible amount.'],
  ],
  ['quantity', { start: 6, initialValue: 0 }, []],
  ['quantity', { start: 6, end: 6 }, []],
  ['quantity', { start: 6, end: 0 }, []],
  ['quantity', { start: 12, end: 6, allowOverflow: true }, []],
])('checks the amounts of a %s with %o', async (type, parameters, advice) => {
  expect(await new ResponseChecker().checkNextResponse({ render: [{ type, parameters }] })).toEqual(advice);
});

test('warns about unknown routes as soon as it knows the configuration', async () => {
  const checker = new ResponseChecker();
  const row = (url: string) => ({ type: 'listItem', parameters: { text: '', onPressed: { url } } });
  const terms = { type: 'webView', parameters: { url: '/terms.html' } };
  const page = {
    render: [{ type: 'page', body: [row('/menu?id=1'), row('/'), row('/licenses'), terms, row('/api/secret?id=1')] }],
  };
  expect(await checker.checkNextResponse(page)).toEqual([]);
  const route = { path: '/menu', url: '/menu', processedUrl: '/api/menu', private: false, type: 'core' };
  expect(await checker.checkNextResponse({ action: { save: { routes: [route], initialPublic: '/start' } } })).toEqual([
    'There is no route "/start". Add it to the "routes" of the configuration.',
  ]);
  expect(await checker.checkNextResponse(page)).toEqual([
    'There is no route "/api/secret". Add it to the "routes" of the configuration.',
  ]);
  // On later visits, the app knows the routes before it receives the configuration.
  expect(await new ResponseChecker().checkNextResponse(page, [route])).toEqual([
    'There is no route "/api/secret". Add it to the "routes" of the configuration.',
  ]);
});

test('warns when a response sets an entry that the page calculates with to a text', async () => {
  const checker = new ResponseChecker();
  const context = { id: 'order', contextData: ['price', 'label'].map((path) => ({ path, value: '9' })) };
  const sum = { targetId: 'order', path: 'price', operation: 'sum', value: '1', tempVarName: 'sum' };
  const onTap = { type: 'internal', mathematicalReactions: [sum] };
  expect(
    await checker.checkNextResponse({ render: [{ type: 'button', parameters: { text: '', context, onTap } }] }),
  ).toEqual([]);
  const to = (path: string, value: unknown) => ({ targetId: 'order', path, expression: { operation: 'set', value } });
  const reactions = [to('price', '12,50'), to('price', '12.50'), to('price', '[path:label]'), to('label', '12,50')];
  expect(await checker.checkNextResponse({ action: { reactions } })).toEqual([
    'The entry "price" is "12,50", which is not a number. Calculations with it give 0.',
  ]);
});

test('finds a change to a text even if the calculation that needs a number comes later in the same response', async () => {
  const checker = new ResponseChecker();
  const context = { id: 'order', contextData: [{ path: 'price', value: '9' }] };
  const sum = { targetId: 'order', path: 'price', operation: 'sum', value: '1', tempVarName: 'sum' };
  const setPrice = { targetId: 'order', path: 'price', expression: { operation: 'set', value: '12,50' } };
  const createButton = (reactions: object) => ({
    type: 'button',
    parameters: { text: 'Add', context, onTap: { type: 'internal', ...reactions } },
  });
  const render = [
    {
      type: 'column',
      parameters: {
        children: [createButton({ reactions: [setPrice] }), createButton({ mathematicalReactions: [sum] })],
      },
    },
  ];
  expect(await checker.checkNextResponse({ render })).toEqual([
    'The entry "price" is "12,50", which is not a number. Calculations with it give 0.',
  ]);
});

test('accepts changes for pages that are not open yet, if a response with a page has changed the same state', async () => {
  const checker = new ResponseChecker();
  const to = (targetId: string) => ({ targetId, path: 'label', expression: { operation: 'set', value: '$12' } });
  const checkout = { type: 'page', body: [{ type: 'text', parameters: { text: 'Checkout' } }] };
  expect(await checker.checkNextResponse({ render: [checkout], action: { reactions: [to('cart')] } })).toEqual([]);
  expect(await checker.checkNextResponse({ action: { reactions: [to('cart'), to('crat')] } })).toEqual([
    'No page has had a state with the id "crat".',
  ]);
});

test('warns about changes and pages in a response that have no effect', async () => {
  const checker = new ResponseChecker();
  await checker.checkNextResponse({ render: [{ type: 'text', parameters: { text: '', context: order } }] });
  const expression = { operation: 'set', value: 'secret' };
  const changes = ['order price', 'order size', 'order unknown', 'ordr size'].map((names) => names.split(' '));
  const reactions = changes.map(([targetId, path]) => ({ targetId, path, expression }));
  const pollings = [{ action: '/later', type: 'post', parameters: { openPageSuccess: 'thanks' } }];
  expect(await checker.checkNextResponse({ action: { goTo: 'cart', reactions, pollings } })).toEqual([
    'There is no route "cart". Routes begin with "/".',
    'The entry "price" stays as it is, because "secret" has another type.',
    'The state "order" has no entry "unknown".',
    'No page has had a state with the id "ordr".',
    'There is no route "thanks". Routes begin with "/".',
  ]);
});

test('accepts template variables, but finds other mistakes in templates', async () => {
  const onPressed = { type: 'navigation', url: { templateVariableName: 'url' } };
  const value = { type: 'listItem', parameters: { text: { templateVariableName: 'name' }, onPressed, txt: 'secret' } };
  const payloadTemplates = [{ identity: { name: 'order', version: '1' }, value }];
  expect(await new ResponseChecker().checkNextResponse({ action: { save: { payloadTemplates } } })).toEqual([
    'listItem: There is no property "txt".',
  ]);
});

test.each([
  ['an object instead of a list', { body: { 1: { type: 'text' } } }, ' body: Expected an array, found an object.'],
  ['only unknown components', { body: [{ type: 'txt' }] }, ' There is no component of the type "txt".'],
  ['no body', {}, ''],
])('explains why a page with %s is empty', async (_, page, reason) => {
  const advice = await new ResponseChecker().checkNextResponse({ render: [{ type: 'page', ...page }] });
  expect(advice).toEqual([`The page has nothing to show.${reason}`]);
});

test('warns about a page whose body is null', async () => {
  const advice = await new ResponseChecker().checkNextResponse({ render: [{ type: 'page', body: null }] });
  expect(advice).toEqual(['The "body" is null, so the page is empty. Send an array of nodes.']);
});

test('finds unknown properties of the page itself', async () => {
  const page = { type: 'page', body: [], bottombar: { type: 'text', parameters: { text: 'secret' } }, safeTop: true };
  expect(await new ResponseChecker().checkNextResponse({ render: [page] })).toEqual([
    'the page: There is no property "bottombar".',
  ]);
});

test.each([
  [
    'above another one',
    {},
    true,
    ['topNavigation: "hideLogo" also hides the back button. Remove it, or add another button that closes the page.'],
  ],
  ['with nothing below it', {}, false, []],
  [
    'with a button that closes it',
    {
      actions: [
        {
          type: 'topNavigationAction',
          parameters: { icon: { iconName: 'close' }, onPressed: { type: 'post', url: 'action:close_page' } },
        },
      ],
    },
    true,
    [],
  ],
])('checks whether a page %s hides the back button', async (_, more, covers, advice) => {
  const appBar = { type: 'topNavigation', parameters: { title: 'Cart', hideLogo: true, ...more } };
  const page = { render: [{ type: 'page', appBar, body: [] }] };
  expect(await new ResponseChecker().checkNextResponse(page, [], covers)).toEqual(advice);
});

test('finds unknown properties in actions, configurations and themes', async () => {
  const themes = [
    {
      name: 'dark',
      styles: { buton: {}, button: { borderColour: 'secret' } },
      tokens: { modes: { dark: { 'qx-color-neutral-0': '#000000', qxColorNeutral0: '#000000' } } },
    },
  ];
  const pollings = [{ type: 'get', url: '/secret' }];
  const action = { goto: '/secret', themeType: 'dark', pollings, save: { themes, route: [] } };
  expect(await new ResponseChecker().checkNextResponse({ action })).toEqual([
    'the response, action: There is no property "goto".',
    'the response, action, pollings 0: There is no property "url".',
    '"save": There is no property "route".',
    'theme "dark": There is no token "qx-color-neutral-0".',
    'theme "dark", styles: There is no property "buton".',
    'theme "dark", styles, button: There is no property "borderColour".',
  ]);
});

test('explains why a theme is invalid before a page uses it', async () => {
  const themes = [
    { name: 'red', tokens: { modes: { light: { qxColorNeutral0: '#b3261e', qxCustomSurfacePrimary: 'red' } } } },
    { tokens: {} },
  ];
  expect(await new ResponseChecker().checkNextResponse({ action: { save: { themes } } })).toEqual([
    'theme "red" can\'t be used: tokens.modes.light.qxCustomSurfacePrimary is "red". Expected a colour such as "#ff0000".',
    'theme "undefined" can\'t be used: Required keys are missing: name.',
  ]);
});

test('finds thousands of unknown properties quickly', async () => {
  const action = Object.fromEntries(Array.from({ length: 20_000 }, (_, index) => [`key${index}`, index]));
  expect(await new ResponseChecker().checkNextResponse({ responseCode: 200, action })).toHaveLength(20_000);
});
