/*
 * Draws trays, dialogs, alerts and tooltips in a real browser, operates them with taps, keys and
 * scrolling, and checks the resulting elements, focus and actions. The tests keep their drawing in
 * the shared variable `drawn`, which `press` and `sent` read, so a test has to draw before it uses
 * these helpers. Overlays are looked up in the whole document and not inside the drawing. Opening
 * and closing can take a while, so many checks poll until the expected state is there.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { coverScreenEdges } from '../../../tests/coverScreenEdges';
import { setKeyboardMode } from '../../platform/browserWindow';
import { type Drawn, drawNodes, drawPage } from '../testing';

/**
 * Undefined until the first test draws something, which is why the helpers use optional chaining.
 */
let drawn: Drawn | undefined;
// Fake timers and the spy on `document.hidden` would otherwise leak into the next test. One test
// removes its drawing by itself, so `remove` has to cope with a second call.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  drawn?.remove();
});

/**
 * The key matters as much as the type: `find` looks nodes up by it, and test ids such as
 * `first_button` begin with it.
 */
const node = (type: string, key: string, parameters: object = {}) => ({ type, key, parameters });
/**
 * The words default to the key, so a test can recognise a node by its text. `more` can replace
 * them.
 */
const text = (key: string, more: object = {}) => node('text', key, { text: key, ...more });
const go = (url: string) => ({ url });
/**
 * The URLs of the actions so far, in the order in which they ran. Comparing the whole list also
 * shows that nothing ran twice.
 */
const sent = () => drawn?.runs.map(({ action }) => action.url);
/**
 * Finds the content of each tray in the document. The close button's id,
 * `tray_content_close_button`, doesn't end in `_content`, so it isn't counted. The list doesn't
 * update itself, so polls get this function and not its result.
 */
const panels = () => document.querySelectorAll('[data-testid$="_content"]');
const press = (key: string) => userEvent.click(drawn?.find(key) as Element);
/**
 * The point is in the middle of a screen 390 pixels wide and close to its top, which a tray at the
 * bottom leaves free as long as its content is low.
 */
const tapOutside = () => userEvent.click(document.body, { position: { x: 195, y: 10 } });

/**
 * The default type is "pulldown" because `tapOutside` can close it. The content shows the key, so
 * the text of a panel tells which tray is open. `more` comes last and can replace each default.
 */
const tray = (key: string, more: object = {}) =>
  node('tray', key, { trayType: 'pulldown', child: text(`open ${key}`), content: text(key), ...more });

// The columns are the type, whether a tap outside closes the tray, and whether it has a close
// button. No row has both, so a tray with a button is still open when the button is looked up.
test.each([
  ['pulldown', true, false],
  ['static', false, false],
  ['closable', false, true],
  ['fixedHeader', false, true],
  ['criticalityHigh', false, false],
])(
  'a tray of the type "%s" closes after a tap next to it: %s, and has a close button: %s',
  async (trayType, byTap, byButton) => {
    drawn = drawNodes([tray('tray', { trayType })]);
    await press('tray');
    expect(panels()).toHaveLength(1);
    await tapOutside();
    if (byTap) await expect.poll(panels).toHaveLength(0);
    const button = document.querySelector<HTMLElement>('[data-testid="tray_content_close_button"]');
    expect(Boolean(button)).toBe(byButton);
    // Types without a close button have null here, and the click is skipped.
    button?.click();
    if (byButton) await expect.poll(panels).toHaveLength(0);
  },
);

test('a tray closes when it is pulled off the screen', async () => {
  drawn = drawNodes([tray('tray', { content: node('sizedBox', 'high', { height: 400 }), onClose: go('/closed') })]);
  await press('tray');
  // The panel's parent is what scrolls when a tray is pulled. An open tray rests at position 0, so
  // pulling it down means scrolling to a negative position.
  panels()[0]?.parentElement?.scrollTo({ top: -1000, behavior: 'smooth' });
  await expect.poll(panels).toHaveLength(0);
  expect(sent()).toEqual(['/closed']);
});

test('arrow keys scroll the content of a tray, and never close the tray', async () => {
  // The two boxes of 1000 pixels make the content higher than the screen, so the End key has a
  // long way to scroll.
  const rows = ['first', 'last'].flatMap((key) => [
    node('button', key, { text: key, onTap: go('/') }),
    node('sizedBox', `below ${key}`, { height: 1000 }),
  ]);
  drawn = drawNodes([tray('tray', { content: node('column', 'rows', { children: rows }) })]);
  await press('tray');
  const button = document.querySelector('[data-testid=first_button]') as HTMLElement;
  button.focus();
  const { top } = button.getBoundingClientRect();
  // ArrowUp comes first, while the content is at its top. There the browser could pass the
  // scrolling on to the panel's parent, which would pull the tray down.
  await userEvent.keyboard('{ArrowUp}{End}');
  // The button moves up by more than 500 pixels only if the content itself has scrolled. The next
  // check shows that the panel's parent has stayed where it was.
  await expect.poll(() => button.getBoundingClientRect().top).toBeLessThan(top - 500);
  expect(panels()[0]?.parentElement?.scrollTop).toBe(0);
});

test('the on-screen keyboard never covers a tray, even on pages that it covers', async () => {
  // The mode is read from the page's viewport tag, where `overlays-content` lets the keyboard
  // cover the page.
  const pageIsCovered = () => document.querySelector('meta[name=viewport][content*=overlays-content]') !== null;
  drawn = drawNodes([tray('tray')]);
  setKeyboardMode(false);
  await press('tray');
  await expect.poll(pageIsCovered).toBe(false);
  await tapOutside();
  await expect.poll(pageIsCovered).toBe(true);
  // The viewport tag isn't part of the drawing, so `afterEach` doesn't reset it.
  setKeyboardMode(true);
});

test('an open tray is updated with the page’s state and with new documents', async () => {
  // The text shows `value` until the state has something under `reactivePath`. Its context has the
  // id of the column, which ties the content of the tray to the state that the column declares.
  const page = (name: string) =>
    node('column', 'page', {
      context: { id: 'page', contextData: [{ path: 'count', value: '1' }] },
      children: [
        tray('tray', { content: text(name, { text: { value: name, reactivePath: 'name' }, context: { id: 'page' } }) }),
      ],
    });
  drawn = drawNodes([page('old')]);
  await press('tray');
  const content = () => panels()[0]?.textContent;
  expect(content()).toBe('old');
  drawn.redraw([page('new')]);
  // There is no poll here: the new document must be visible as soon as `redraw` returns. The
  // change of the state below may take longer.
  expect(content()).toBe('new');
  drawn.states.findOrCreateDeclaredState('page')?.set('name', 'bound');
  await expect.poll(content).toBe('bound');
});

test('nested trays keep their input, scroll position and focus when a new page has them elsewhere, and close when it doesn’t have them', async () => {
  const field = node('inputText', 'note', { formId: 'note' });
  // With 900 pixels above and below the field, and a tray only 300 pixels high, the field can be
  // seen only after scrolling. A lost scroll position would therefore change its `top`.
  const tall = node('sizedBox', 'tall', { height: 900 });
  const inner = tray('inner', {
    content: node('column', 'form', { children: [tall, field, tall] }),
    styleOverrides: { height: 300 },
  });
  const outer = tray('outer', { content: inner });
  // Puts the tray inside an expanded section, so that it has another parent than in the first
  // drawing.
  const settings = (child: object) =>
    node('expandableSections', 'more', { state: 'expanded', title: 'More', content: child });
  drawn = drawNodes([outer]);
  await press('outer');
  await press('inner');
  const note = () => document.querySelector('input');
  const dialogs = () => document.querySelectorAll('dialog').length;
  await userEvent.type(note() as Element, 'Ring');
  // Takes the number of panels, the field's place on the screen and its focus together, so that
  // one comparison covers all three.
  const position = () => [panels().length, note()?.getBoundingClientRect().top, document.activeElement === note()];
  // Trays may still be sliding in. Ending their transitions gives the final position, where
  // otherwise `before` could hold a value from the middle of the movement.
  for (const motion of document.getAnimations()) if (motion instanceof CSSTransition) motion.finish();
  const before = position();
  const old = note();
  drawn.redraw([text('news'), settings(outer)]);
  // A new element shows that the field was really built again, so its text and focus had to be
  // carried over.
  expect(note()).not.toBe(old);
  expect(position()).toEqual(before);
  // Nothing is clicked before typing. The words end up behind "Ring" only if the focus and the
  // cursor have moved to the new field.
  await userEvent.keyboard(' twice');
  expect(note()?.value).toBe('Ring twice');
  // The outer tray keeps its key but loses its content, and the inner tray goes with it, so both
  // dialogs have to close.
  drawn.redraw([text('news'), settings({ ...outer, parameters: { ...outer.parameters, content: undefined } })]);
  await expect.poll(dialogs).toBe(0);
  // The closed trays must not be remembered as open: after one press there is one dialog, the
  // outer one, and the inner one stays closed.
  drawn.redraw([outer]);
  await press('outer');
  await expect.poll(dialogs).toBe(1);
  // Another component with the same key doesn't keep the tray open.
  drawn.redraw([node('singleSelectionDropdown', 'outer', { children: [node('option', 'a', { label: 'A' })] })]);
  await expect.poll(dialogs).toBe(0);
});

test('after a tray has closed, the focus returns to its opener, even if that was replaced, until the shopper taps elsewhere', async () => {
  // A column with another key makes the redraw replace everything in it, including the tray's
  // opener.
  const content = (key: string) => [node('column', key, { children: [tray('tray')] })];
  const opener = () => document.querySelector<HTMLElement>('[data-testid="tray_gesture_detector"]');
  drawn = drawNodes(content('old'));
  // Opens the tray with the keyboard, so that the opener has the focus before the tray takes it.
  const open = async () => {
    opener()?.focus();
    await userEvent.keyboard('{Enter}');
    expect(panels()).toHaveLength(1);
  };
  await open();
  const before = opener();
  drawn.redraw(content('new'));
  expect(opener()).not.toBe(before);
  await tapOutside();
  await expect.poll(() => document.activeElement).toBe(opener());
  await open();
  await tapOutside();
  await expect.poll(() => document.activeElement).toBe(opener());
  // After a reload, a page focuses its top element. The focus must still return to the opener.
  const top = document.createElement('main');
  // A `main` element can't take the focus by default. With -1 a script can focus it, while the Tab
  // key still skips it.
  top.tabIndex = -1;
  opener()?.parentElement?.append(top);
  top.focus();
  // The focus must be back at once here, without a poll.
  expect(document.activeElement).toBe(opener());
  drawn.redraw(content('newer'));
  await expect.poll(() => document.activeElement).toBe(opener());
  // This tap hits neither the opener nor a tray. From then on a new opener must not take the focus
  // any more.
  await userEvent.click(document.body, { position: { x: 195, y: 800 } });
  drawn.redraw(content('newest'));
  // A poll would succeed at once, because the body has the focus already. Waiting for a frame
  // gives a late change of focus the time to show up.
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(document.body);
});

test('if a focused button in a tray is replaced, its replacement gets the focus', async () => {
  drawn = drawNodes([tray('tray', { content: node('button', 'add', { text: 'Add', onTap: go('/') }) })]);
  await press('tray');
  document.querySelector<HTMLElement>('[data-testid=add_button]')?.focus();
  // Both the type and the key differ, so the new button can't be matched with the old one by
  // either of them.
  drawn.redraw([tray('tray', { content: node('textButton', 'more', { label: 'More', onPressed: go('/') }) })]);
  await expect.poll(() => document.activeElement?.textContent).toBe('More');
});

// The title names the tray if there is one, and otherwise the text of its opener does. The words
// of the row inside must not become part of the name, hence `exact`.
test.each([
  [{ trayType: 'fixedHeader', title: 'Order of the drinks' }, 'Order of the drinks'],
  [{}, 'open tray'],
])('a tray with %o has the name "%s" for screen readers', async (parameters, name) => {
  const rows = node('listItem', 'row', { text: 'Cheapest first', onPressed: go('/sorted') });
  drawn = drawNodes([tray('tray', { content: rows, ...parameters })]);
  await press('tray');
  expect(page.getByRole('dialog', { name, exact: true }).elements()).toHaveLength(1);
});

test('a double tap or the Enter key opens a tray once, and a disabled tray or a button in its child does nothing', async () => {
  const events = { onOpen: go('/opened'), onClose: go('/closed') };
  const button = node('button', 'button', { text: 'Sort', onTap: go('/wrong') });
  drawn = drawNodes([tray('tray', { ...events, child: button }), tray('disabled', { child: button, disabled: true })]);
  // The second click follows directly, without waiting for the panel, as in a quick double tap.
  for (let count = 0; count < 2; count++) drawn.find('tray').click();
  await expect.poll(panels).toHaveLength(1);
  expect([panels().length, sent()]).toEqual([1, ['/opened']]);
  await tapOutside();
  await expect.poll(panels).toHaveLength(0);
  await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  // The button in the child would have sent `/wrong`. The complete list shows that it never ran,
  // and that each opening was reported once.
  expect([panels().length, sent()]).toEqual([1, ['/opened', '/closed', '/opened']]);
  await tapOutside();
  await expect.poll(panels).toHaveLength(0);
  await userEvent.click(drawn.find('disabled'));
  expect(panels()).toHaveLength(0);
});

test('a tray with openOnLoad opens after its delay, unless it was removed from the page', async () => {
  // `disabled` stops taps only: a tray with `openOnLoad` still opens by itself.
  const opening = (key: string, openOnLoadDelay: number) =>
    tray(key, { openOnLoad: true, openOnLoadDelay, disabled: true });
  drawn = drawNodes([opening('gone', 100), opening('last', 200)]);
  drawn.redraw([opening('last', 200)]);
  // The removed tray would have opened after 100 ms, before the other one after 200 ms. So once a
  // panel is there, the time of the removed tray has passed too.
  await expect.poll(panels).not.toHaveLength(0);
  expect([...panels()].map(({ textContent }) => textContent)).toEqual(['last']);
});

test('in dark mode, trays and the fields inside them have the same grey', async () => {
  const types = [
    'dialog',
    'inputText',
    'inputTextArea',
    'singleSelectionDropdown',
    'quantifier',
    'chip',
    'optionSelect',
  ];
  // The types take their words from different properties, so each node gets both a label and a
  // title.
  const children = types.map((type) => node(type, type, { label: type, title: type }));
  drawn = drawNodes([tray('tray', { content: node('column', 'all', { children }) })], { mode: 'dark' });
  await press('tray');
  const parts = [...document.querySelectorAll('dialog, dialog *')];
  const colors = new Set(parts.map((part) => getComputedStyle(part).backgroundColor));
  // Parts without a background are reported as `rgba(0, 0, 0, 0)`, and the filter drops them. The
  // set keeps each remaining colour once, so a single different grey makes the list longer.
  expect([...colors].filter((color) => color.startsWith('rgb('))).toEqual(['rgb(36, 36, 36)']);
});

test.each([0, 300])(
  'a tray that opens by itself after %i ms doesn’t open while another app is in front',
  async (delay) => {
    // Only these two functions are replaced. Frames and the other clocks go on as usual.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    drawn = drawNodes([tray('tray', { openOnLoad: true, openOnLoadDelay: delay, onOpen: go('/opened') })]);
    // One second is longer than both delays, so the tray would have opened by now if time counted
    // while the page is hidden.
    vi.advanceTimersByTime(1000);
    expect(sent()).toEqual([]);
    isHidden.mockReturnValue(false);
    // The property has to change before the event is sent, because a listener reads it when the
    // event arrives. After that the whole delay has to pass.
    document.dispatchEvent(new Event('visibilitychange'));
    vi.advanceTimersByTime(delay);
    expect(sent()).toEqual(['/opened']);
    vi.useRealTimers();
    await expect.poll(panels).toHaveLength(1);
  },
);

/**
 * Holds both things that must wait for the shopper: a node that reports when it appears, and a
 * tray that opens by itself without a delay.
 */
const hiddenContent = node('column', 'unseen', {
  children: [
    node('visibilityChanged', 'watched', { onAppear: go('/seen'), child: text('here') }),
    tray('tray', { openOnLoad: true, openOnLoadDelay: 0 }),
  ],
});
/**
 * `inline` moves sideways to the tray. In the vertical pages, the default for the other direction
 * does the same.
 */
const swipe = () => drawn?.find('tray').scrollIntoView({ behavior: 'instant', inline: 'center' });
const slides = { children: [text('first'), hiddenContent], haveInfiniteScroll: false };

// Each row has a name, the parent that hides the content, and the way to get to it.
test.each([
  ['another tab', node('tabs', 'tabs', { titles: ['A', 'B'], contents: [text('first'), hiddenContent] }), swipe],
  ['another page', node('pageView', 'pages', slides), swipe],
  ['a page below', node('pageView', 'pages', { ...slides, scrollDirection: 'vertical' }), swipe],
  ['another slide', node('carousel', 'slides', slides), swipe],
  [
    'a closed section',
    node('expandableSections', 'more', { title: 'More', content: hiddenContent }),
    () => press('more_title'),
  ],
  [
    'a closed tile',
    node('expansionTile', 'more', { title: text('More'), maintainState: true, children: [hiddenContent] }),
    () => press('More'),
  ],
  [
    'the back of a card',
    node('flipper', 'card', { front: node('flipperAction', 'turn', { child: text('Turn') }), back: hiddenContent }),
    () => press('turn'),
  ],
])(
  'content in %s counts as seen, and a tray there opens by itself, only when the shopper gets there',
  async (_, parent, goThere) => {
    // The tray outside the parent shows when trays open by themselves. Once it is open, the hidden
    // one would have opened too if it didn't wait.
    drawn = drawNodes([tray('first', { openOnLoad: true }), parent]);
    const openTrays = () => [...panels()].map(({ textContent }) => textContent);
    await expect.poll(openTrays).toEqual(['first']);
    await tapOutside();
    await expect.poll(openTrays).toEqual([]);
    // The node in the hidden part must not have reported `/seen` either, although the page has
    // been visible for a while.
    expect(sent()).toEqual([]);
    await goThere();
    await expect.poll(openTrays).toEqual(['tray']);
    await expect.poll(sent).toEqual(['/seen']);
  },
);

test.each([
  ['missing', undefined],
  ['a text', 'Sort by price'],
  ['of an unknown type', node('nothing', 'x')],
  ['a node without its required properties', node('text', 'x')],
])('a tray whose content is %s still shows its child, doesn’t open, and is reported once', async (_, content) => {
  // The tray is asked to open in both ways, by itself and with a tap, and still there must be only
  // one problem.
  drawn = drawNodes([tray('tray', { content, openOnLoad: true, openOnLoadDelay: 0 })]);
  await press('tray');
  expect([drawn.find('tray').textContent, panels().length, drawn.problems.length]).toEqual(['open tray', 0, 1]);
});

test('values entered in a tray are stored with the product around it, except for secrets, and for all values if there is an amount', async () => {
  // Fills the placeholder of the same name in the text with the value that the product stores for
  // the field.
  const rule = (field: string) => ({ field, replace: field, widgetAttribute: 'text', provider: 'productProvider' });
  const child = node('textViewTemplate', 'x', {
    text: 'With {{taste}}{{pin}}',
    provideValues: [rule('taste'), rule('pin')],
  });
  drawn = drawNodes([node('productProvider', 'product', { child: tray('tray', { child }) })]);
  const { inputValues, find } = drawn;
  inputValues.markSecret('pin');
  const choices: Readonly<Record<string, string>>[] = [
    { taste: 'mint', pin: '1234' },
    { taste: 'lemon', quantity: '2' },
  ];
  // The first round stores "mint" but not the secret pin. The second one includes a quantity, so
  // "lemon" isn't stored either and the text is still "With mint".
  for (const values of choices) {
    await press('tray');
    await expect.poll(panels).toHaveLength(1);
    inputValues.addFromAction(values);
    await tapOutside();
    await expect.poll(panels).toHaveLength(0);
    expect(find('x').textContent).toBe('With mint');
  }
});

// The expected text joins the labels without a space: "noyes" means that the secondary button
// comes first.
test.each([
  ['normal', 'noyes'],
  ['destructive', 'yesno'],
])(
  'the buttons of a dialog of the type "%s" are in the order %s, and a button without a label is not shown',
  (dialogType, order) => {
    const answers = { primaryButtonLabel: 'yes', secondaryButtonLabel: 'no' };
    const question = { title: '', description: '', showClose: false, dialogType };
    drawn = drawNodes([
      node('dialog', 'a', { ...question, ...answers }),
      node('dialog', 'b', { ...question, ...answers, secondaryButtonLabel: '' }),
    ]);
    expect([drawn.find('a').textContent, drawn.find('b').textContent]).toEqual([order, 'yes']);
  },
);

test('trays and dialogs leave space for the phone’s controls, but not twice', async () => {
  await coverScreenEdges({ top: 40, bottom: 48 });
  const content = node('safeArea', 'area', { child: node('container', 'box', { height: 100 }) });
  drawn = drawNodes([tray('tray', { trayType: 'static', content })]);
  await press('tray');
  // The sum is 180 and contains the 48 pixels at the bottom once. If both the tray and the safe
  // area inside it added them, it would be 228.
  expect(panels()[0]?.clientHeight).toBe(16 + 100 + 16 + 48);
  // The open tray has to go before a whole page is drawn and measured.
  drawn.remove();
  const filling = drawPage({ body: [node('dialog', 'dialog', { title: 'Pay now?', variant: 'takeover' })] });
  const { scrollHeight, clientHeight } = filling.element.querySelector('main') as HTMLElement;
  filling.remove();
  // Equal heights mean that the page doesn't scroll. Space for the controls that is added on top
  // of the full height would make it overflow.
  expect(scrollHeight).toBe(clientHeight);
});

test('a dialog can have only a title or only a description', () => {
  // The second dialog gets its button from `actions`, the first one from `primaryButtonLabel`.
  const actions = [node('flatButton', 'yes', { text: 'Pay', action: go('/pay') })];
  drawn = drawNodes([
    node('dialog', 'a', { title: 'Pay now?', primaryButtonLabel: 'Pay' }),
    node('dialog', 'b', { description: 'Your card ends in 4711.', actions }),
  ]);
  expect([drawn.find('a').textContent, drawn.find('b').textContent]).toEqual([
    'Pay now?Pay',
    'Your card ends in 4711.Pay',
  ]);
});

test('a dialog with a very long title still fits on the screen with its buttons', () => {
  // The title has 1260 characters: 18, repeated 70 times.
  const question = { title: 'What shall we do? '.repeat(70), description: 'You decide.', primaryButtonLabel: 'Go on' };
  drawn = drawNodes([node('dialog', 'ask', question)]);
  const answer = drawn.find('ask_primary_button');
  answer.scrollIntoView();
  const box = answer.closest('section')?.getBoundingClientRect();
  expect(box?.height).toBeLessThan(innerHeight);
  // The button has to end inside the dialog's box and not only somewhere on the page. Both are
  // measured after the scrolling, so their positions can be compared.
  expect(answer.getBoundingClientRect().bottom).toBeLessThanOrEqual(box?.bottom ?? 0);
});

/**
 * 69 characters, repeated 12 times, give 828. The dialogs show them as the description and the
 * tray as its title.
 */
const long = 'Some things in your cart come a day later, and we bring all at once. '.repeat(12);
const question = {
  title: 'Wait for all?',
  description: long,
  primaryButtonLabel: 'Wait',
  primaryButtonOnPressed: go('/'),
};

test.each([
  ['a dialog', node('dialog', 'ask', question)],
  ['a dialog that fills the screen', node('dialog', 'ask', { ...question, variant: 'takeover' })],
  [
    'a tray',
    tray('tray', {
      openOnLoad: true,
      trayType: 'fixedHeader',
      title: long,
      content: node('button', 'ask', { text: 'Wait', onTap: go('/') }),
    }),
  ],
])(
  'the button of %s is visible below a long text, even on small screens and with text twice as large',
  async (_, asking) => {
    // The font size and the viewport belong to the browser and not to the drawing. They are reset
    // even if the test fails, because the points that other tests tap assume 390 by 844.
    onTestFinished(async () => {
      document.documentElement.style.fontSize = '';
      await page.viewport(390, 844);
    });
    drawn = drawPage({ body: [asking] });
    for (const [width, height, letters] of [
      [390, 844, '100%'],
      [320, 568, '200%'],
      [844, 390, '100%'],
    ] as const) {
      await page.viewport(width, height);
      document.documentElement.style.fontSize = letters;
      // Asks the browser which element is on top at the centre of the button. `contains` also
      // accepts an element inside the button. If something covers the button, or it isn't there
      // yet, the result isn't true and the poll goes on.
      const seen = () => {
        const answer = page.getByRole('button', { name: 'Wait', exact: true }).query();
        const { x = 0, y = 0, width = 0, height = 0 } = answer?.getBoundingClientRect() ?? {};
        return answer?.contains(document.elementFromPoint(x + width / 2, y + height / 2));
      };
      await expect.poll(seen).toBe(true);
    }
  },
);

test('with text twice as large, a long word in the title of a tray gets smaller instead of breaking', async () => {
  onTestFinished(async () => {
    document.documentElement.style.fontSize = '';
    await page.viewport(390, 844);
  });
  await page.viewport(360, 640);
  document.documentElement.style.fontSize = '200%';
  drawn = drawPage({
    body: [tray('tray', { openOnLoad: true, trayType: 'fixedHeader', title: '¿Dónde entregamos?' })],
  });
  // A range has one rectangle for each line that it touches. Characters 7 to 18 are "entregamos?",
  // so one rectangle means that the word is unbroken. Until the title is there, the range is
  // empty.
  const lines = () => {
    const title = page.getByText('¿Dónde entregamos?').query()?.firstChild;
    const word = document.createRange();
    if (title) word.setStart(title, 7);
    if (title) word.setEnd(title, 18);
    return word.getClientRects().length;
  };
  await expect.poll(lines).toBe(1);
});

test('a snackbar has no icon and no close button, and reports the beginning and the end of a swipe once', async () => {
  const onDismissStart = go('/start');
  const alert = { message: 'Saved', alertType: 'error', dismissable: 'on', onDismissStart, onDismissEnd: go('/end') };
  drawn = drawNodes([
    node('alerts', 'toast', { ...alert, variant: 'toast' }),
    node('alerts', 'snack', { ...alert, variant: 'snackbar' }),
  ]);
  // Both alerts get the same parameters except for the variant, so the variant alone must account
  // for the missing icon and buttons.
  expect(drawn.find('toast').querySelectorAll('[data-testid$="icon"], button')).toHaveLength(3);
  expect(drawn.find('snack').querySelectorAll('[data-testid$="icon"], button')).toHaveLength(0);
  // A swipe is a scroll of the alert's parent. Scrolling to its left end moves the alert away.
  drawn.find('snack').parentElement?.scrollTo({ left: 0, behavior: 'smooth' });
  await expect.poll(sent).toEqual(['/start', '/end']);
  expect(drawn.runs.at(-1)?.event.values).toEqual({ dismissed: 'true' });
});

test.each(['vertical', 'horizontal', 'endToStart', 'startToEnd', 'up', 'down', 'none'])(
  'an alert with the dismissDirection "%s" stays in its place when the screen changes its width',
  async (dismissDirection) => {
    const alert = { message: 'Saved', variant: 'toast', dismissable: 'on', onDismissEnd: go('/end') };
    const data = { styles: { alerts: { dismissDirection } } };
    // Stretching makes the alert as wide as the drawing, so `position` can expect the exact width.
    const column = { crossAxisAlignment: 'stretch', children: [node('alerts', 'toast', alert)] };
    drawn = drawNodes([node('theme', 'theme', { data, child: node('column', 'column', column) })]);
    const toast = drawn.find('toast');
    const position = () => {
      const { x, y, width } = toast.getBoundingClientRect();
      return [x, y, width];
    };
    // The width shrinks and then grows back. Either change can move the scroll position, which
    // must not count as a swipe and send `/end`.
    for (const width of [390, 200, 390]) {
      drawn.element.style.width = `${width}px`;
      await expect.poll(position).toEqual([0, 0, width]);
      // Browsers send scroll events with the next frame.
      await new Promise(requestAnimationFrame);
      // The second frame leaves time for whatever the handlers of these events change.
      await new Promise(requestAnimationFrame);
    }
    expect([position(), sent()]).toEqual([[0, 0, 390], []]);
  },
);

test('a button with a long text leaves space for the message of an alert', () => {
  const words = 'Two for one on everything cold until the end of this sunny week';
  const actions = [{ text: words, onTap: go('/cart') }];
  drawn = drawNodes([node('alerts', 'alert', { message: 'From cola to ice cream', actions })]);
  const button = drawn.find('alert').querySelector('button')?.getBoundingClientRect();
  expect(button?.right).toBeLessThanOrEqual(innerWidth);
  // Staying on the screen isn't enough, because the button could still squeeze the message into a
  // narrow column.
  expect(drawn.find('alert_message').clientWidth).toBeGreaterThan(150);
});

test('a long press on a button shows its tooltip, and doesn’t run the button’s action', async () => {
  const button = node('button', 'order', { text: 'Order', onTap: go('/order') });
  drawn = drawNodes([node('tooltip', 'hint', { tooltip: 'Free delivery', child: button })]);
  const bubbles = () => document.querySelectorAll('[role="tooltip"]').length;
  // The normal click comes first, to show that the button works inside the tooltip and that a
  // short press opens nothing.
  await userEvent.click(drawn.find('order_button'));
  expect([sent(), bubbles()]).toEqual([['/order'], 0]);
  // 700 ms is longer than the 500 ms of `longPressMs`, so the timer ends before the button is
  // released. The list must still have only the first `/order`.
  await userEvent.click(drawn.find('order_button'), { delay: 700 });
  expect([sent(), bubbles()]).toEqual([['/order'], 1]);
});

test('a tap on a tooltip closes it, and doesn’t reach a button behind it', async () => {
  const hint = node('tooltip', 'hint', { tooltip: 'Free delivery', interaction: 'active', child: text('?') });
  drawn = drawNodes([hint, node('button', 'order', { text: 'Order', shrinkWrapText: false, onTap: go('/order') })]);
  await press('hint');
  await userEvent.click(document.querySelector('[role="tooltip"]') as Element);
  // A closed tooltip can stay in the document while it fades out, marked with `data-leaving`, so
  // only overlays without this mark count as open.
  expect([sent(), document.querySelector('[data-overlay]:not([data-leaving])')]).toEqual([[], null]);
});

test('a long press with a pen doesn’t open the phone’s context menu', () => {
  drawn = drawNodes([node('tooltip', 'hint', { tooltip: 'Free delivery', child: text('Order') })]);
  const inside = drawn.find('hint').firstElementChild;
  // `dispatchEvent` returns false if a handler has called `preventDefault`, which works only for
  // cancelable events. True therefore means that the browser's own menu may open, as with a mouse.
  const isOpened = ['mouse', 'pen'].map((pointerType) =>
    inside?.dispatchEvent(new PointerEvent('contextmenu', { pointerType, bubbles: true, cancelable: true })),
  );
  expect(isOpened).toEqual([true, false]);
});

test.each(['bottom', 'top', 'left', 'right'])(
  'a tooltip with the position "%s" is inside the screen, and closes by itself',
  async (position) => {
    const hint = node('tooltip', 'hint', {
      tooltip: 'A hint that takes its room',
      position,
      interaction: 'active',
      child: text('?'),
    });
    // In the top right corner there is no room above the child or to its right, so the positions
    // "top" and "right" have to give way.
    drawn = drawNodes([node('align', 'align', { alignment: 'topRight', child: hint })]);
    await press('hint');
    const bubble = () => document.querySelector('[role="tooltip"]');
    // Without a bubble, the replacement rectangle starts at -1, so the check of `left` fails.
    const { left, top, right } = bubble()?.getBoundingClientRect() ?? new DOMRect(-1);
    expect([left >= 0, top >= 0, right <= innerWidth]).toEqual([true, true, true]);
    // The tooltip stays for 2300 ms, as set in `bubbleLifetimeMs`, so the poll has to go on for
    // longer than that.
    await expect.poll(bubble).toBeNull();
  },
);
