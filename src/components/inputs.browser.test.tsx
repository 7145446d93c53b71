/*
 * Opens whole pages in a real browser, plays the backend through `host.answer`, and checks that
 * the values on the screen, the values in requests and the shopper's choices agree. The largest
 * test applies random changes to a model of many controls and, after each change, compares the
 * model with the screen and then with an order. For this, `kinds` describes how each control is
 * drawn, changed and read, so that the test itself needs to know nothing about single controls.
 * The later tests play out fixed stories: late responses, closed trays, controls without a name,
 * and refused changes. Each test stores its page in the shared variable `page`, which is closed
 * after the test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { Random } from '../../tests/random';
import { type Control, controls } from '../../tests/rowControls';
import { reactionTimeMs } from '../platform/timeLimits';
import { type Opened, openOnScreen } from './testing';

/** A type of input: how to create its nodes, change its value as a shopper, and read what it shows. */
interface Kind {
  /** The possible values, beginning with the default. */
  readonly values: readonly string[];
  /**
   * Returns the nodes of one input. There can be several: `frames` returns one node per option,
   * and all of them share the `formId`.
   */
  nodes(formId: string, given: string): readonly { type: string; parameters: object }[];
  /**
   * May return a promise, so callers must await the result before they look at the screen or send
   * an order.
   */
  set(controls: readonly HTMLElement[], value: string): unknown;
  /**
   * Must return the value in the notation of `values`, because the result is compared with the
   * model directly.
   */
  read(controls: readonly HTMLElement[]): string;
  /** Converts a value to the format in requests. Default: the value itself. */
  write?(value: string): string;
}

const booleans = ['false', 'true'];
/**
 * The random test compares `values` with this very array to recognise the kinds that can't be
 * deselected. A kind with a copy of the array would be treated as one that can be.
 */
const letters = ['', 'a', 'b', 'c'];

/** Types as phones do: the word stays a composition of the input method until the shopper leaves the field. */
function type(control: HTMLElement | undefined, text: string): unknown {
  control?.focus();
  // Selects the old text, so that the deletion or the composition below replaces it instead of
  // adding to it.
  (control as HTMLInputElement).select();
  if (!text) return document.execCommand('delete');
  return cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
}

/**
 * `property` is the parameter in which this type of node expects its given value, since text
 * fields and the search use different names for it.
 */
function field(name: string, property: string): Kind {
  return {
    values: ['', 'Ana', 'Elm 1'],
    nodes: (formId, given) => [{ type: name, parameters: { formId, [property]: given } }],
    set: ([control], value) => type(control, value),
    read: ([control]) => (control as HTMLInputElement).value,
  };
}

const isChecked = (control: HTMLElement) => (control as HTMLInputElement).checked;

/** A group of radio buttons, stars or the like. Some can be deselected with a second tap. */
function oneOf(values: readonly string[], nodes: Kind['nodes']): Kind {
  return {
    values,
    nodes,
    // The first value means that nothing is selected, so it has no control of its own, and the
    // control at index i belongs to the value at i + 1. Example: for "b" in `letters`, the index
    // is 2, so `controls[1]` is clicked. For the first value, the index -1 finds no control, so
    // the checked one is clicked a second time to deselect it.
    set: (controls, value) => (controls[values.indexOf(value) - 1] ?? controls.find(isChecked))?.click(),
    // The reverse of `set`. If nothing is checked, `findIndex` returns -1, and -1 + 1 gives the
    // first value. If the third star is checked, 2 + 1 gives "3".
    read: (controls) => values[controls.findIndex(isChecked) + 1] ?? '',
  };
}

/**
 * Each option repeats the selected value, so that it can tell by itself whether it is selected.
 * The kind `group` passes an empty one here and puts the selected value on the surrounding node
 * instead.
 */
const frames = (formId: string, selectedValue: string) =>
  letters.slice(1).map((value) => ({ type: 'optionSelect', parameters: { formId, value, selectedValue } }));

const kinds: Readonly<Record<string, Kind>> = {
  text: field('inputText', 'initialValue'),
  area: field('inputTextArea', 'initialValue'),
  search: field('search', 'text'),
  box: {
    values: booleans,
    nodes: (formId, given) => [
      { type: 'checkbox', parameters: { formId, text: 'Yes', initialValue: given === 'true' } },
    ],
    // A click toggles the box whatever value is wanted. This works because the random test asks
    // for a value other than the current one, and there are just two.
    set: ([control]) => control?.click(),
    read: ([control]) => String((control as HTMLInputElement).checked),
  },
  chip: {
    values: booleans,
    nodes: (formId, given) => [{ type: 'chip', parameters: { formId, label: 'Vegan', selected: given === 'true' } }],
    set: ([control]) => control?.click(),
    read: ([control]) => control?.ariaPressed ?? '',
  },
  radios: oneOf(letters, (formId, groupValue) => [
    {
      type: 'radioGroup',
      parameters: {
        ...{ formId, groupValue },
        radios: letters.slice(1).map((value) => ({ value, label: value, selectedValue: '' })),
      },
    },
  ]),
  stars: oneOf(['0', '1', '2', '3'], (formId, given) => [
    { type: 'rating', parameters: { formId, rating: Number(given), itemCount: 3 } },
  ]),
  frames: oneOf(letters, frames),
  dropdown: {
    values: letters,
    // The index counts the options without the empty value: "a" is 0, and "" becomes -1, which
    // means no selection.
    nodes: (formId, given) => [
      {
        type: 'singleSelectionDropdown',
        parameters: {
          ...{ formId, placeholderButtonText: '-', selectedIndex: letters.indexOf(given) - 1 },
          children: letters
            .slice(1)
            .map((value) => ({ type: 'option', key: value, parameters: { label: value, value } })),
        },
      },
    ],
    // The options are looked up in the whole document, as they needn't be inside the control. The
    // function waits until the list has appeared and, after the click, until it is gone, so that
    // the next step doesn't meet a list that is still open.
    async set([control], value) {
      control?.click();
      const option = () => document.querySelector<HTMLElement>(`[data-testid="${value}"]`);
      await expect.poll(option).not.toBe(null);
      option()?.click();
      await expect.poll(option).toBe(null);
    },
    // Removes the placeholder "-", so that a dropdown without a selection reads as the empty
    // value.
    read: ([control]) => control?.textContent?.replace('-', '') ?? '',
  },
  range: {
    values: ['0 9', '2 5', '3 9'],
    nodes(formId, given) {
      const [start, end] = given.split(' ');
      return [
        { type: 'rangeSlider', parameters: { formId, max: 9, steps: 9, initialValue: { start, end }, onChanged: {} } },
      ];
    },
    async set([start, end], value) {
      // Types the end, the start and the end again. For the indexes 0, 1 and 2, `(index + 1) % 2`
      // is 1, 0 and 1, which picks the matching half of the value. Example: "2 5" is entered as 5,
      // 2, 5.
      for (const [index, control] of [end, start, end].entries()) {
        await type(control, value.split(' ')[(index + 1) % 2] ?? '');
        // Leaving the field ends the composition that `type` has begun.
        control?.blur();
      }
    },
    read: ([start, end]) => [start, end].map((control) => (control as HTMLInputElement).value).join(' '),
    // Example: "2 5" becomes "{start: 2.0, end: 5.0}". The pattern matches one character on each
    // side of the space, so the values of this kind must have one digit.
    write: (value) => value.replace(/(.) (.)/, '{start: $1.0, end: $2.0}'),
  },
  group: oneOf(letters, (formId, selectedValue) => [
    { type: 'optionSelectGroup', parameters: { selectedValue, children: frames(formId, '') } },
  ]),
};

/**
 * What the random test expects of one input. The test changes the fields that aren't read-only
 * together with the page, so at each check they must describe what the shopper should see.
 */
interface Entry {
  /**
   * Serves as the `formId`, as the name in requests and, after a "#", as the heading by which
   * `controlsOf` finds the input. So it must be unique.
   */
  readonly name: string;
  readonly kind: Kind;
  readonly isInForm: boolean;
  readonly isInRow: boolean;
  readonly hasKey: boolean;
  /**
   * The value that the next document contains. It differs from `value` after the shopper has
   * changed the input.
   */
  given: string;
  /**
   * The value that the screen and the requests should contain.
   */
  value: string;
  /**
   * Whether the shopper has ever changed the input. Outside a form, the value is expected in
   * orders only from then on.
   */
  isSet: boolean;
  /**
   * Whether the input is left out of the page. Its other fields are kept for the time when it is
   * shown again.
   */
  isHidden: boolean;
}

let page: Opened | undefined;
afterEach(() => {
  page?.close();
  vi.restoreAllMocks();
});

/**
 * Returns a function that sends an order with all inputs. Each order has a different URL, because the app ignores a
 * repeated order like a double tap.
 */
function orders({ host, run }: ReturnType<typeof openOnScreen>) {
  // The returned function resolves to the values that the order's request contained, which the
  // tests compare with the screen.
  let count = 0;
  return () => {
    const url = `/order/${++count}`;
    run({ type: 'post', url });
    return host.answer(url, {});
  };
}

test.each([1, 2, 3, 4])(
  'requests contain the values on the screen, however inputs are changed, moved, hidden and reloaded (seed %i)',
  async (seed) => {
    const random = new Random(seed);
    // Creates each kind in four variants: 0 is plain, 1 is in a row, 2 is in a form, and 3 is in
    // both. Example: `text3` is a text field in a row within the form.
    const entries = Object.entries(kinds).flatMap(([name, kind]) =>
      [0, 1, 2, 3].map(
        (variant): Entry => ({
          ...{
            name: `${name}${variant}`,
            kind,
            isInForm: variant > 1,
            isInRow: variant % 2 > 0,
            hasKey: random.chance(0.5),
          },
          ...{ given: kind.values[0] ?? '', value: kind.values[0] ?? '', isSet: false, isHidden: false },
        }),
      ),
    );
    // The test sends orders immediately after a page has changed a control. The app normally blocks such orders for
    // half a second, because the shopper can't have read the new value yet. So this clock moves on by that time
    // whenever it is read.
    let time = performance.now();
    vi.spyOn(performance, 'now').mockImplementation(() => {
      time += reactionTimeMs;
      return time;
    });
    page = openOnScreen();
    const { host, element, run } = page;
    const order = orders(page);
    let lines = 0;
    const history: string[] = [];
    // Builds the page from the current state of `entries` and `lines`. So a step first changes
    // these and then calls this function for the new document.
    const content = () => {
      // The text lines come first, both on the page and in the form. If their number changes, all
      // inputs after them move to other positions, which is hard for inputs without a key.
      const drawn = (isInForm: boolean) => [
        ...Array.from({ length: lines }, (_, line) => ({ type: 'text', parameters: { text: `Line ${line}` } })),
        ...entries
          .filter((entry) => entry.isInForm === isInForm && !entry.isHidden)
          .flatMap(({ name, kind, isInRow, hasKey, given }) => {
            // The key contains the position as well, because the several nodes of one input would
            // otherwise have the same key.
            const inputs = kind
              .nodes(name, given)
              .map((node, place) => (hasKey ? { ...node, key: `${name} ${place}` } : node));
            const nodes = [{ type: 'text', parameters: { text: `#${name}` } }, ...inputs];
            const framed = nodes.map((child) => ({ type: 'padding', parameters: { padding: 'qx-space-1', child } }));
            return isInRow ? [{ type: 'column', parameters: { children: framed } }] : nodes;
          }),
      ];
      const form = { type: 'form', parameters: { children: drawn(true) } };
      return { type: 'column', parameters: { nodeId: 'all', children: [...drawn(false), form] } };
    };
    // Returns the controls between the heading of this input and the next heading. `findLastIndex`
    // takes the innermost element if nested elements have the same text. If the heading isn't
    // drawn, the search starts at 0 and ends at the first heading. Only the text lines are there,
    // so the result is empty.
    const controlsOf = ({ name }: Entry) => {
      const all = [...element.querySelectorAll<HTMLElement>('span, p, input, textarea, button')];
      const start = all.findLastIndex(({ textContent }) => textContent === `#${name}`) + 1;
      const next = all.findIndex(({ textContent }, index) => index >= start && textContent?.startsWith('#'));
      return all.slice(start, next < 0 ? undefined : next).filter((found) => found.matches('input, textarea, button'));
    };
    // Waits until the screen matches the model, and only then sends an order. Otherwise, the order
    // could be sent before a change of the page has been drawn.
    const expectMatchingRequest = async () => {
      const message = `seed ${seed}, after ${history.join(', ')}`;
      const shown = entries.filter(({ isHidden }) => !isHidden);
      const all = (value: (entry: Entry) => unknown) =>
        Object.fromEntries(shown.map((entry) => [entry.name, value(entry)]));
      // A missing control reads as "nothing" instead of causing an error, so the polling goes on
      // until the control is drawn.
      const read = () => all((entry) => (controlsOf(entry)[0] ? entry.kind.read(controlsOf(entry)) : 'nothing'));
      await expect.poll(read, { message, interval: 10 }).toEqual(all(({ value }) => value));
      const sent = await order();
      // Inputs in a form are sent even if they are untouched. For an untouched input outside a
      // form, both sides of the comparison below are `false`, so its value isn't checked.
      const isSent = ({ isSet, isInForm }: Pick<Entry, 'isSet' | 'isInForm'>) => isSet || isInForm;
      // A value that is missing from the request counts as empty. Some values may arrive in
      // brackets, which are removed: "[a]" is compared as "a".
      expect(
        all((entry) => isSent(entry) && (sent[entry.name] ?? '').replace(/^\[(.*)]$/, '$1')),
        message,
      ).toEqual(all(({ kind, value, ...entry }) => isSent(entry) && (kind.write?.(value) ?? value)));
    };

    await host.answer('action:load_page', { render: { body: [content()] } });
    await expectMatchingRequest();
    for (let step = 0; step < 40; step++) {
      const entry = random.of(entries);
      const others = entry.kind.values.filter((value) => value !== entry.value);
      // "set" is listed three times to make it more frequent than the other changes.
      const change = random.of(['set', 'set', 'set', 'late', 'line', 'sort', 'hide', 'give']);
      history.push(`${change} ${entry.name}`);
      // A new document must give a different value from the last one, because an input ignores a
      // value that the document merely repeats.
      const otherGivenValues = entry.kind.values.filter((value) => value !== entry.given);
      if ((change === 'set' || change === 'late') && !entry.isHidden) {
        // The page is requested before the shopper's change, but arrives after it.
        if (change === 'late') host.page.sendChangesAndReloadWhenVisible();
        // A selected option can be replaced, but not deselected.
        const values = entry.kind.values === letters ? others.filter(Boolean) : others;
        const value = random.of(values);
        await entry.kind.set(controlsOf(entry), value);
        entry.value = value;
        entry.isSet = true;
        // This document contains a new given value, but it was requested before the shopper's
        // change. So `given` changes while `value` stays, and the check below expects the
        // shopper's value on the screen.
        if (change === 'late') {
          entry.given = random.of(otherGivenValues);
          await host.answer('action:reload_page', { render: { body: [content()] } });
        }
      } else {
        // A "set" or "late" for a hidden input ends up here, too. Then none of these lines
        // applies, and the same content is just drawn again.
        if (change === 'line') lines = random.integerUpTo(2);
        // The comparison is random, so the resulting order is arbitrary. It changes `entries`
        // itself, and thereby the order on the page.
        if (change === 'sort') entries.sort(() => random.integerUpTo(2) - 1);
        if (change === 'hide') entry.isHidden = !entry.isHidden;
        // Unlike with "late", this document is requested after the shopper's changes, so its new
        // value replaces the shopper's.
        if (change === 'give') entry.given = entry.value = random.of(otherGivenValues);
        // New content can reach the page in two ways, as a reload or as an update of the node
        // "all". Inputs must keep their values in both.
        if (random.chance(0.5)) {
          host.page.sendChangesAndReloadWhenVisible();
          await host.answer('action:reload_page', { render: { body: [content()] } });
        } else run({ type: 'internal', partialUpdates: [{ targetNodeId: 'all', widget: content() }] });
      }
      await expectMatchingRequest();
    }
    expect(host.problems).toEqual([]);
  },
);

test.each(['inputText', 'inputTextArea', 'search'])(
  'a late response to the first letters doesn’t remove the next ones from a %s',
  async (type) => {
    page = openOnScreen();
    const { host, element } = page;
    const onChanged = { type: 'post', url: '/typed' };
    const given = type === 'search' ? 'text' : 'initialValue';
    // The `nodeId` lets each response replace the field itself, which is what could put old text
    // back while the shopper is typing.
    const node = (text: string) => ({
      type,
      parameters: {
        ...{ nodeId: 'price', formId: 'price', onChanged, styleOverrides: { debounceTimerMs: 0 } },
        [given]: text,
      },
    });
    await host.answer('action:load_page', { render: { body: [node('')] } });
    const input = () => element.querySelector('input, textarea') as HTMLInputElement;
    await expect.poll(input).not.toBe(null);
    // The field must have the focus, because `Input` protects the text from repeated old values
    // while a text field is focused.
    input().focus();
    const waitForRequest = async () => {
      await expect.poll(() => host.sent().length).toBe(1);
      return host.sent()[0]?.[1].price;
    };
    const answer = (text = '') =>
      host.answer('/typed', { partialUpdates: [{ targetNodeId: 'price', widget: node(text) }] });
    document.execCommand('insertText', false, '1');
    const first = await waitForRequest();
    // Types the next letters without waiting, while the request with "1" is still unanswered.
    for (const letter of '25') document.execCommand('insertText', false, letter);
    // Answers each request with the text that it contained, as a slow backend would. Example: the
    // response "1" arrives when the field already shows "125", which must stay. The loop ends as
    // soon as a request contains "125", and leaves that request unanswered for the correction
    // below.
    for (let text = first; text !== '125'; text = await waitForRequest()) {
      await answer(text);
      expect(input().value).toBe('125');
    }
    // The response to the latest text can correct that text.
    await answer('1.25');
    await expect.poll(() => input().value).toBe('1.25');
  },
);

test('a choice in a tray is sent with an order until the page has no such tray any more, even if the tray is closed', async () => {
  page = openOnScreen();
  const { host, element } = page;
  const order = orders(page);
  const render = (title: string, ...trays: object[]) => ({
    render: { body: [{ type: 'text', parameters: { text: title } }, ...trays] },
  });
  const box = { type: 'checkbox', parameters: { formId: 'gift', text: 'As a gift' } };
  // Each tray gets its own copy of the checkbox, because `Input` recognises a new document by the
  // identity of the object.
  const tray = (text = 'Wishes') => ({
    type: 'tray',
    parameters: { child: { type: 'text', parameters: { text } }, content: structuredClone(box) },
  });
  const gift = async () => (await order()).gift;
  const input = () => document.querySelector<HTMLInputElement>('input[type=checkbox]');
  const open = async (text = 'Wishes') => {
    [...element.querySelectorAll('span')].find(({ textContent }) => textContent === text)?.click();
    await expect.poll(input).not.toBe(null);
  };
  const close = async () => {
    page?.closeTrays();
    await expect.poll(input).toBe(null);
  };
  // Waits for the new title, so that the checks afterwards don't look at the page from before the
  // reload.
  const reload = async (title: string, ...trays: object[]) => {
    host.page.sendChangesAndReloadWhenVisible();
    await host.answer('action:reload_page', render(title, ...trays));
    await expect.poll(() => element.textContent).toContain(title);
  };
  await host.answer('action:load_page', render('1 product', tray(), tray('Other wishes')));
  await expect.poll(() => element.textContent).toContain('Wishes');
  await open();
  input()?.click();
  await close();
  await open('Other wishes');
  // Both checkboxes have the same `formId`, but the shopper has ticked only the first one. The
  // second must not take over its value.
  expect(input()?.checked).toBe(false);
  await close();
  await reload('2 products', tray(), tray('Other wishes'));
  // The tray with the unticked box was opened last, yet the order must contain the shopper's
  // choice from the other tray.
  expect(await gift()).toBe('true');
  await open();
  expect(input()?.checked).toBe(true);
  await close();
  await reload('No products');
  expect(await gift()).toBe(undefined);
});

test('an order in a tray contains the amount in that tray, and not the one in a closed tray', async () => {
  page = openOnScreen();
  const { host, element, closeTrays } = page;
  const order = orders(page);
  const tray = (identifier: string) => ({
    type: 'tray',
    parameters: {
      child: { type: 'text', parameters: { text: identifier } },
      content: { type: 'quantity', key: identifier, parameters: { identifier, start: 1, initialValue: 1 } },
    },
  });
  const plus = (name: string) => document.querySelector<HTMLElement>(`[data-testid="${name}_quantifier_plus"]`);
  const open = async (name: string) => {
    await expect.poll(() => element.textContent).toContain(name);
    [...element.querySelectorAll('span')].find(({ textContent }) => textContent === name)?.click();
    await expect.poll(() => plus(name)).not.toBe(null);
  };
  await host.answer('action:load_page', { render: { body: [tray('pear'), tray('lime')] } });
  await open('pear');
  plus('pear')?.click();
  closeTrays();
  await open('lime');
  // The pear's amount was changed more recently, but its tray is closed. The open tray counts,
  // even though its amount is untouched.
  expect(await order()).toEqual({ identifier: 'lime', type: '', quantity: '1' });
  closeTrays();
  await expect.poll(() => plus('lime')).toBe(null);
  // Without an open tray, the amount that the shopper has changed is sent again: 1 plus one tap is
  // 2.
  expect(await order()).toEqual({ identifier: 'pear', type: '', quantity: '2' });
});

const product = { identifier: 'cola', type: '', quantity: '1' };

// Each row contains the type of the node, its parameters, and the values that an order must
// contain after one step up.
test.each([
  ['quantity', { identifier: 'cola' }, product],
  ['quantityAdd', { identifier: 'cola' }, product],
  ['customQuantityAdd', { identifier: 'cola' }, { ...product, quantity_returnable: '0' }],
  ['scrollableQuantifier', {}, { value: '1' }],
  ['pagination', { size: 4, preposition: 'of' }, { indexValue: '2' }],
])('the value of a %s without an action is sent with the next order', async (...row) => {
  const [type, parameters, sent] = row;
  page = openOnScreen();
  const { host, element } = page;
  const order = orders(page);
  await host.answer('action:load_page', { render: { body: [{ type, parameters }] } });
  // As long as the shopper hasn't touched the control, an order must not contain its value.
  expect(await order()).toEqual({});
  const plus = () => element.querySelector<HTMLElement>('[role=spinbutton][tabindex], button:last-of-type:enabled');
  await expect.poll(plus).not.toBe(null);
  plus()?.click();
  // The selector finds a spin button in some controls and a plain button in others. Each gets both
  // a click and an arrow key, which must add up to a single step: the quantity is "1", not "2".
  plus()?.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp', bubbles: true }));
  expect(await order()).toEqual(sent);
});

test.each([
  ['get', 'tiles'],
  ['post', 'list'],
])(
  'a control without a formId that sends its value by %s shows "%s" after the page was reloaded',
  async (type, shown) => {
    page = openOnScreen();
    const { host, element } = page;
    const order = orders(page);
    const render = (text: string) => {
      // The selection stays "left" in both documents, so each of them asks for "list". A control
      // that shows "tiles" after the reload has therefore kept the shopper's choice.
      const parameters = { items: ['list', 'tiles'], initialSelection: 'left', onChanged: { type, url: '/view' } };
      return {
        render: {
          body: [
            { type: 'text', parameters: { text } },
            { type: 'segmentedControls', parameters },
          ],
        },
      };
    };
    await host.answer('action:load_page', render('1 product'));
    const tiles = () => element.querySelector<HTMLElement>('[aria-label=tiles]');
    await expect.poll(tiles).not.toBe(null);
    tiles()?.click();
    await host.answer('/view', {});
    await order();
    host.page.sendChangesAndReloadWhenVisible('quietly');
    await host.answer('action:reload_page', render('2 products'));
    await expect.poll(() => element.textContent).toContain('2 products');
    expect(element.querySelector('input:checked')?.ariaLabel).toBe(shown);
  },
);

const range: Control = {
  values: ['9', '7', '5'],
  selector: 'input[type=range]:last-of-type',
  // Calls the setter of the prototype, which bypasses a `value` property that a UI library may
  // have defined on the element to track changes. The event must bubble to reach listeners further
  // up.
  set(dot, value) {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(dot, value);
    dot.dispatchEvent(new Event('input', { bubbles: true }));
  },
  read: (dot) => (dot as HTMLInputElement).value,
  node: (_, onChanged) => ({
    type: 'rangeSlider',
    parameters: { min: 0, max: 9, steps: 9, onChanged, styleOverrides: { debounceDurationMs: 0 } },
  }),
};
const controlsWithAction = Object.entries({ ...controls, range }).filter(
  ([name, { isLocal }]) => !isLocal && name !== 'note' && name !== 'card',
);

test.each(controlsWithAction)(
  'a %s returns to the last accepted value when the backend refuses a change, although no document contains it',
  async (...row) => {
    const [, { values, node, selector, set, read }]: [string, Control] = row;
    // A control with only two values uses the initial one as `second`, so the shopper switches
    // there and back. If the initial value is empty, `second` is empty too, and the steps with a
    // second value are skipped.
    const [initial = '', first = '', second = initial] = values;
    page = openOnScreen();
    const { host, element } = page;
    const control = () => element.querySelector<HTMLElement>(selector) as HTMLElement;
    let count = 0;
    // Numbers the documents, so that `expectAfterReload` can wait for the latest one. The
    // control's node contains no value, so a reload doesn't tell the control what to show.
    const render = () => {
      const title = { type: 'text', parameters: { text: `Visit ${++count}` } };
      return { render: { body: [title, node(undefined, { type: 'post', url: '/set' })] } };
    };
    await host.answer('action:load_page', render());
    await expect.poll(control).not.toBe(null);
    // The chosen value must appear before the backend has answered.
    const choose = async (value: string) => {
      set(control(), value);
      await expect.poll(() => read(control())).toBe(value);
    };
    const respond = async (outcome: 'done' | 'refused') => {
      await expect.poll(() => host.sent().map(([url]) => url)).toContain('/set');
      await host.answer('/set', { outcome });
    };
    const expectAfterReload = async (expected: string) => {
      // Answers all open reload requests, including those that follow a refusal, until none is
      // left. `count` then belongs to the last document.
      while (host.sent().length > 0) await host.answer('action:reload_page', render());
      await expect.poll(() => element.textContent).toContain(`Visit ${count}`);
      expect(read(control())).toBe(expected);
    };
    const expectRefusal = async (choices: readonly string[], expected: string) => {
      for (const value of choices) await choose(value);
      // While the first change waits for its response, only the latest of the following changes is kept and sent.
      for (const _ of choices.slice(0, 2)) await respond('refused');
      await expectAfterReload(expected);
    };
    await expectRefusal([first], initial);
    if (second) await expectRefusal([first, second], initial);
    await choose(first);
    await respond('done');
    host.page.sendChangesAndReloadWhenVisible();
    await expectAfterReload(first);
    // Example with the range: 7 was accepted, and the shopper then chooses 5, 7 and 5. The
    // requests with the first and the last 5 are refused, so the control returns to 7, and not to
    // the initial 9.
    if (second) await expectRefusal([second, first, second], first);
  },
);
