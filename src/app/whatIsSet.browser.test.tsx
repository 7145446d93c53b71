/*
 * Drives shops in a real document and compares what a control shows, what the page's state holds,
 * what the shop has stored and what an order contains. The handlers play the shop: they keep its
 * values in local variables, and they delay, lose or refuse answers. Most tests follow one path:
 * change a value, let a reload, a second page or another request get in between, and then compare
 * all places again. Time is faked for timeouts and dates, so the outcome depends on how the
 * handlers' delays compare with the waits in the tests.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emptyResult, failedResult, unansweredResult } from '../engine/actions/response';
import { delay } from '../platform/timeLimits';
import { days, openOnePageShop as open, post, radios, set, state } from './onePageShop';
import { advanceTime, buttonNode, openTestShopBehindNetwork } from './testShop';

/*
 * Checks that a value has only one version, whatever happens: in its control, in the page's state, in the shop, and in
 * the next order.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

test.each([
  ['is taken', 'anew', emptyResult],
  ['is refused', 'anew', failedResult],
  ['is taken', 'with another column around it', emptyResult],
])('the state that a control has changed is still sent after an order %s and the page is drawn %s', async (...row) => {
  const [, how, end] = row;
  const ordered: object[] = [];
  // The control writes its result into the page's state and sends no request. The shop therefore
  // learns the amount from the order alone, which takes it from the state through `fromContext`.
  const amount = {
    identifier: 'pizza',
    initialValue: 1,
    context: state('pizza', { amount: 1, price: 9 }),
    onChanged: { type: 'internal', reactions: [set('pizza', 'amount', '[var:system:inputResult]')] },
  };
  const dearer = { type: 'internal', reactions: [set('pizza', 'price', 10.5)] };
  const cheese = { text: 'Cheese', formId: 'cheese', onChecked: dearer };
  const shop = await open(
    (visit) => {
      const children = [
        { type: 'quantity', key: 'amount', parameters: amount },
        { type: 'checkbox', key: 'cheese', parameters: cheese },
        buttonNode('add', post('/add', { parameters: { fromContext: 'pizza' } })),
      ];
      // From the second visit on, one row gets the same controls one level deeper. Their values
      // have to survive although the controls have moved to another place in the tree.
      return how === 'anew' || visit === 1 ? children : [{ type: 'column', parameters: { children } }];
    },
    {
      '/add'({ amount, price, cheese }) {
        ordered.push({ amount, price, cheese });
        return end;
      },
    },
  );
  await shop.press('[data-testid="amount_quantifier_plus"]');
  await shop.press('input[type=checkbox]');
  await shop.press('[data-testid="add_button"]');
  // The new document says amount 1 and price 9 again, as the first one did. A second order with
  // these numbers would mean that the reload has overwritten the shopper's changes.
  shop.pages.topPage?.sendChangesAndReloadWhenVisible();
  await advanceTime(1000);
  // Without a second visit, the next press would only repeat the order on the old page, and the
  // test would prove nothing.
  expect(shop.visits()).toBeGreaterThan(1);
  await shop.press('[data-testid="add_button"]');
  // The plus button turns 1 into 2, and the checkbox turns the price of 9 into 10.5. Parameters
  // arrive as text, so the numbers are compared as strings.
  const wanted = { amount: '2', price: '10.5', cheese: 'true' };
  expect(ordered).toEqual([wanted, wanted]);
  shop.close();
});

test('the state of a tray still matches its controls when it opens again, and isn’t mixed up with that of another tray', async () => {
  const ordered: object[] = [];
  // Both trays use the state name `product` with the same starting values, so nothing but the tray
  // itself tells their states apart.
  const sheet = (name: string) => {
    const amount = {
      identifier: name,
      initialValue: 1,
      context: state('product', { amount: 1, price: 9 }),
      onChanged: { type: 'internal', reactions: [set('product', 'amount', '[var:system:inputResult]')] },
    };
    const dearer = { type: 'internal', reactions: [set('product', 'price', 10.5)] };
    const children = [
      { type: 'quantity', key: `${name} amount`, parameters: amount },
      { type: 'checkbox', key: `${name} cheese`, parameters: { text: 'Cheese', onChecked: dearer } },
      buttonNode('add', post('/add', { parameters: { name, fromContext: 'product' } })),
    ];
    const content = { type: 'column', parameters: { children } };
    const child = { type: 'text', parameters: { text: name } };
    return { type: 'tray', key: name, parameters: { trayType: 'static', child, content } };
  };
  const shop = await open(() => [sheet('pizza'), sheet('pasta')], {
    '/add'({ name, amount, price }) {
      ordered.push({ name, amount, price });
      return {};
    },
  });
  const openSheet = (name: string) => shop.press(`[data-testid="${name}_gesture_detector"]`);
  const closeSheet = async () => {
    shop.navigation.closeOverlays();
    // Closing isn't finished when `closeOverlays` returns. The next tray may open only when no
    // overlay is left, because selectors such as `add_button` would match in either tray.
    await expect.poll(() => shop.find('[data-overlay]')).toBe(undefined);
  };
  await openSheet('pizza');
  await shop.press('[data-testid="pizza amount_quantifier_plus"]');
  await shop.press('input[type=checkbox]');
  await closeSheet();
  // Pasta comes first, because it would inherit amount 2 and price 10.5 if the trays shared their
  // state. Pizza then has to bring back exactly these values after another tray was open.
  for (const name of ['pasta', 'pizza']) {
    await openSheet(name);
    await shop.press('[data-testid="add_button"]');
    await closeSheet();
  }
  expect(ordered).toEqual([
    { name: 'pasta', amount: '1', price: '9' },
    { name: 'pizza', amount: '2', price: '10.5' },
  ]);
  shop.close();
});

/**
 * Opens a shop that delivers on Friday at first. After a choice, the shop stores the day and returns its opening hours.
 * `takes` returns how long that takes in milliseconds, or undefined if the request gets lost.
 */
async function openWithDays(takes: (day: string) => number | undefined) {
  // The day that the shop has stored. Documents, partial updates and orders read it at the moment
  // they are made, so each shows what the shop knew then.
  let day = 'Friday';
  const ordered: string[] = [];
  const hours = () => ({ type: 'text', key: 'hours', parameters: { nodeId: 'hours', text: `On ${day}` } });
  const shop = await open(
    () => [
      { type: 'radioGroup', key: 'day', parameters: { groupValue: day, radios, onChanged: post('/day') } },
      hours(),
      buttonNode('order', post('/order')),
    ],
    {
      '/day'({ value = '' }) {
        const time = takes(value);
        // A lost request returns before the day is stored, so the shop keeps the old day as if it
        // had never heard of the choice.
        if (time === undefined) return unansweredResult;
        day = value;
        return { takes: time, partialUpdates: [{ targetNodeId: 'hours', widget: hours() }] };
      },
      '/order'() {
        ordered.push(day);
        return {};
      },
    },
  );
  // Pairs the selected radio button with the text from the shop. They differ as long as a choice
  // hasn't been confirmed.
  const shown = () => [shop.day(), shop.find('[data-testid=hours]')?.textContent];
  return { ...shop, shown, ordered, storedDay: () => day };
}

test('a slow request for an earlier choice neither reaches the shop last nor changes the page', async () => {
  const shop = await openWithDays((day) => (day === 'Saturday' ? 8000 : 100));
  await shop.choose('Saturday');
  await shop.choose('Sunday');
  await shop.press('[data-testid="order_button"]', 7000);
  // Sunday needs just 100 ms, so the text would already say so if that request hadn't waited for
  // the one for Saturday, which takes 8000 ms. The order waits as well.
  expect(shop.shown()).toEqual(['Sunday', 'On Friday']);
  await advanceTime(3000);
  expect([shop.shown(), shop.ordered]).toEqual([['Sunday', 'On Sunday'], ['Sunday']]);
  shop.close();
});

test('a choice without a network is sent later, even if its page is closed; an order waits until the page shows the choice', async () => {
  let isOnline = false;
  const shop = await openWithDays(() => (isOnline ? 100 : undefined));
  shop.go('/cart');
  await advanceTime(1000);
  await shop.choose('Saturday');
  shop.back();
  await advanceTime(1000);
  // The choice was made on the page that is now closed, and the shop never received it, so this
  // page still shows Friday on both sides.
  expect(shop.shown()).toEqual(['Friday', 'On Friday']);
  isOnline = true;
  await shop.press('[data-testid="order_button"]', 2000);
  // The first press gets the lost choice to the shop and the page updated, but no order goes out,
  // because the shopper pressed while the page still said Friday.
  expect([shop.shown(), shop.ordered]).toEqual([['Saturday', 'On Saturday'], []]);
  // Now the page shows Saturday, so the same press does place the order.
  await shop.press('[data-testid="order_button"]');
  expect(shop.ordered).toEqual(['Saturday']);
  shop.close();
});

test('an order contains a choice that is still on its way when the page is opened again', async () => {
  const shop = await openWithDays(() => 7000);
  shop.go('/cart');
  await advanceTime(1000);
  await shop.choose('Saturday');
  shop.back();
  shop.go('/cart');
  // 5500 ms are less than the 7000 ms that the choice takes, so the page is opened again while the
  // request is still running and the shopper orders before its answer.
  await advanceTime(5500);
  await shop.press('[data-testid="order_button"]', 9000);
  expect([shop.shown(), shop.ordered]).toEqual([['Saturday', 'On Saturday'], ['Saturday']]);
  shop.close();
});

test('the state that a tap has changed is rolled back when its request fails, and stays so after a reload', async () => {
  // The reactions apply at once, before there is an answer. The fallback names only `text`, so
  // `count` shows whether the other value is rolled back without being mentioned.
  const send = post('/send', {
    reactions: [set('chat', 'text', ''), set('chat', 'count', 2)],
    reactionsFallback: [set('chat', 'text', 'Hello')],
  });
  const follow = (path: string) => ({
    type: 'text',
    key: path,
    parameters: { text: { value: '', reactivePath: path }, context: state('chat', { text: '', count: 1 }) },
  });
  const write = { type: 'internal', reactions: [set('chat', 'text', 'Hello')] };
  const shop = await open(
    () => [follow('text'), follow('count'), buttonNode('write', write), buttonNode('send', send)],
    {
      '/send': () => failedResult,
    },
  );
  const shown = () => ['text', 'count'].map((path) => shop.find(`[data-testid=${path}]`)?.textContent);
  await shop.press('[data-testid="write_button"]');
  await shop.press('[data-testid="send_button"]', 50);
  // The request is still running here: the text is emptied and the count is raised from 1 to 2.
  expect(shown()).toEqual(['', '2']);
  await advanceTime(1000);
  shop.pages.topPage?.sendChangesAndReloadWhenVisible();
  await advanceTime(1000);
  // After the failure, the text is back and the count is 1 again. The reloaded document starts
  // with an empty text, so `Hello` also shows that the reload keeps the page's state.
  expect([shown(), shop.visits()]).toEqual([['Hello', '1'], 2]);
  shop.close();
});

test.each([
  ['a control', 'Saturday', 'On Saturday'],
  ['a button', undefined, 'On Friday'],
])(
  'after a reload, a part of the page that %s has replaced stays only if a control still has that choice',
  async (_, chosen, shown) => {
    const hours = (text: string) => ({ type: 'text', key: 'hours', parameters: { nodeId: 'hours', text } });
    // The control and the button apply this same update, so the two rows differ only in whether a
    // control holds a choice that belongs to it.
    const partialUpdates = [{ targetNodeId: 'hours', widget: hours('On Saturday') }];
    const change = { type: 'internal', partialUpdates };
    const group = { type: 'radioGroup', parameters: { groupValue: 'Friday', radios, onChanged: change } };
    const shop = await open(() => [group, buttonNode('edit', change), hours('On Friday')], {});
    if (chosen) await shop.choose('Saturday');
    else await shop.press('[data-testid="edit_button"]');
    const text = () => shop.find('[data-testid=hours]')?.textContent;
    expect(text()).toBe('On Saturday');
    shop.pages.topPage?.sendChangesAndReloadWhenVisible();
    await advanceTime(1000);
    // The document says Friday each time. The replaced text outlives the reload together with the
    // choice of Saturday, whereas after the button it falls back to the document's text.
    expect([text(), shop.day(), shop.visits()]).toEqual([shown, chosen ?? 'Friday', 2]);
    shop.close();
  },
);

test.each([
  ['being typed', emptyResult],
  ['refused', failedResult],
])('text that is %s stays in its field when the page reloads with the old text', async (what, answer) => {
  const street = { label: 'Street', formId: 'street', initialValue: 'Mill Lane', onChanged: post('/street') };
  let heard: string | undefined;
  const shop = await open(() => [{ type: 'inputText', key: 'street', parameters: street }], {
    '/street'({ street }) {
      heard = street;
      return answer;
    },
  });
  const field = shop.find<HTMLInputElement>('input[name=street]') as HTMLInputElement;
  field.focus();
  // With the cursor at the start, typing `8 ` turns `Mill Lane` into `8 Mill Lane`. The document
  // keeps returning the old text, so the two are easy to tell apart.
  field.setSelectionRange(0, 0);
  document.execCommand('insertText', false, '8 ');
  // In the other row, the field keeps the focus, so that the reload happens while the shopper is
  // still typing.
  if (what === 'refused') field.blur();
  await advanceTime(1000);
  expect(heard).toBe('8 Mill Lane');
  shop.pages.topPage?.sendChangesAndReloadWhenVisible();
  await advanceTime(1000);
  // `isConnected` proves that this very element is still in the page. A new field with the right
  // text would still cost the shopper the focus and the cursor.
  expect([field.value, field.isConnected, shop.visits()]).toEqual(['8 Mill Lane', true, 2]);
  field.blur();
  shop.close();
});

test.each([
  ['clears the choice if an earlier document had a value', 'Friday', undefined],
  ['keeps the choice if no document ever had a value', undefined, 'Sunday'],
])('a document without a value %s', async (_, named, left) => {
  const shop = await open((visit) => {
    // Only the first document can name a day. A value that disappears means that the shop has
    // cleared it, but if there never was one, the document says nothing about the choice.
    const groupValue = visit === 1 ? named : undefined;
    return [{ type: 'radioGroup', key: 'day', parameters: { formId: 'day', groupValue, radios } }];
  }, {});
  await shop.choose('Sunday');
  shop.pages.topPage?.sendChangesAndReloadWhenVisible();
  await advanceTime(1000);
  expect([shop.day(), shop.visits()]).toEqual([left, 2]);
  shop.close();
});

/**
 * Opens a page and a tray that both let the shopper choose the day. The shop stores the day, and an order contains it,
 * too.
 */
async function openWithSheet(takes: Readonly<Record<string, number>>, around = 'form', hasTotal = false) {
  let day = 'Friday';
  const ordered: (string | undefined)[] = [];
  // The tray and the page get the same control with the same `formId`, so two controls compete for
  // the one value `day`.
  const group = () => ({
    type: 'radioGroup',
    parameters: { formId: 'day', groupValue: day, radios, onChanged: post('/day') },
  });
  const child = { type: 'text', parameters: { text: 'More' } };
  const shop = await open(
    () => [
      { type: 'tray', key: 'more', parameters: { trayType: 'static', child, content: group() } },
      { type: around, parameters: { children: [group()] } },
      buttonNode('order', post('/order', { parameters: hasTotal ? { total: `On ${day}` } : {} })),
    ],
    {
      '/day'(heard) {
        const time = takes.day ?? 100;
        // The day is stored only when the time is up, not when the request arrives. An order that
        // overtakes the choice would therefore find the old day.
        void delay(time).then(() => {
          day = heard.day ?? '';
        });
        return { takes: time };
      },
      '/order'(heard) {
        // If the form adds the day to the order, that value counts. Otherwise, the order gets
        // whatever the shop has stored by then, which is wrong if the order came too early.
        ordered.push(heard.day ?? day);
        return { takes: takes.order ?? 100 };
      },
    },
  );
  const chooseInSheet = async (value: (typeof days)[number]) => {
    await shop.press('[data-testid="more_gesture_detector"]', 300);
    // The page has the same radio buttons, so the search is limited to the overlay. The position
    // in `days` selects the button.
    shop.all('[data-overlay] [type=radio]')[days.indexOf(value)]?.click();
    await advanceTime(300);
    shop.navigation.closeOverlays();
    await expect.poll(() => shop.find('[data-overlay]')).toBe(undefined);
  };
  const openAgain = async () => {
    shop.back();
    shop.go('/cart');
    await advanceTime(3000);
  };
  shop.go('/cart');
  await advanceTime(1000);
  return { ...shop, chooseInSheet, openAgain, ordered, storedDay: () => day };
}

// The page's own control still stands on Friday when the tray sends Saturday. In a form, that
// control also contributes a value for `day`, which must not replace the tray's.
test.each(['form', 'column'])(
  'a choice in a tray reaches the shop, although the page has the same control in a %s',
  async (around) => {
    const shop = await openWithSheet({}, around);
    await shop.chooseInSheet('Saturday');
    await shop.press('[data-testid="order_button"]');
    expect([shop.storedDay(), shop.ordered]).toEqual(['Saturday', ['Saturday']]);
    shop.close();
  },
);

test.each([
  ['in a tray', []],
  ['on the page, and then in a tray', ['Sunday']],
] as const)(
  'a page that is opened again shows and orders a choice that was made %s and is still on its way',
  async (_, before) => {
    const shop = await openWithSheet({ day: 9000 });
    for (const day of before) await shop.choose(day);
    await shop.chooseInSheet('Saturday');
    // Goes back and forward so fast that no other page is visible in between.
    shop.back();
    shop.go('/cart');
    await shop.openAgain();
    await shop.press('[data-testid="order_button"]', 0);
    await shop.openAgain();
    // Both openings together wait 6000 ms, less than the 9000 ms until Saturday is stored. The
    // document can't name Saturday yet, so the page must have taken it from the pending choice.
    expect(shop.day()).toBe('Saturday');
    await shop.press('[data-testid="order_button"]', 20_000);
    // The button was pressed twice, once before the page was opened again and once after, but the
    // shop must get a single order.
    expect([shop.storedDay(), shop.ordered]).toEqual(['Saturday', ['Saturday']]);
    shop.close();
  },
);

test.each([
  ['the same parameters', false],
  ['another total', true],
])(
  'a second press on a page that was opened again doesn’t repeat the order, although its button has %s',
  async (_, hasTotal) => {
    // The first order takes 7000 ms and opening the page again takes 3000, so the second press
    // comes while the first order is unanswered. With a total, a page built before the choice says
    // `On Friday` and one built after it `On Saturday`, so comparing parameters alone would let a
    // second order through.
    const shop = await openWithSheet({ order: 7000 }, 'form', hasTotal);
    await shop.choose('Saturday');
    await shop.press('[data-testid="order_button"]');
    await shop.openAgain();
    await shop.press('[data-testid="order_button"]', 20_000);
    expect(shop.ordered).toEqual(['Saturday']);
    shop.close();
  },
);

test('a product is added, although the same button has just added another one on a page with the same route', async () => {
  const added: (string | undefined)[] = [];
  let name = 'tea';
  const shop = await open(
    () => [
      { type: 'column', parameters: { context: state('product', { name }), children: [] } },
      buttonNode('add', post('/add', { parameters: { fromContext: 'product' } })),
    ],
    {
      '/add'(heard) {
        added.push(heard.name);
        // Slow enough that tea is still unanswered when rice is added. The two calls share their
        // address and button, and only the name in the state shows that they are two different
        // wishes.
        return { takes: 8000 };
      },
    },
  );
  for (const id of ['tea', 'rice']) {
    name = id;
    shop.go('/product', { id });
    await advanceTime(3000);
    await shop.press('[data-testid="add_button"]');
    shop.back();
    await advanceTime(1000);
  }
  await advanceTime(10_000);
  expect(added).toEqual(['tea', 'rice']);
  shop.close();
});

test('a lost text is sent again before an order as it was then, and not as the shopper has changed it since', async () => {
  const receivedTexts: string[] = [];
  const street = { label: 'Street', formId: 'street', onChanged: post('/street') };
  const shop = await open(() => [{ type: 'inputText', parameters: street }, buttonNode('order', post('/order'))], {
    '/street'({ street = '' }) {
      receivedTexts.push(street);
      // The first text is lost, which the app learns only after 5000 ms. The order and the second
      // text are entered in the meantime.
      return receivedTexts.length === 1 ? { ...unansweredResult, takes: 5000 } : {};
    },
    '/order'({ street = '' }) {
      receivedTexts.push(`order to ${street}`);
      return {};
    },
  });
  const field = shop.find<HTMLInputElement>('input[name=street]') as HTMLInputElement;
  const write = async (words: string) => {
    field.focus();
    field.select();
    document.execCommand('insertText', false, words);
    field.blur();
    await advanceTime(300);
  };
  await write('Elm');
  await shop.press('[data-testid="order_button"]');
  await write('Oak');
  await advanceTime(10_000);
  // The lost `Elm` is repeated first, then comes the order with the street as it was when the
  // shopper pressed, and `Oak` follows last although it was typed long before the order went out.
  expect(receivedTexts).toEqual(['Elm', 'Elm', 'order to Elm', 'Oak']);
  shop.close();
});

test('a lost text isn’t sent again after a newer one from the same field in a tray', async () => {
  const receivedTexts: string[] = [];
  const parameters = { formId: 'street', onChanged: post('/street') };
  const field = { type: 'inputText', parameters };
  const child = { type: 'text', parameters: { text: 'More' } };
  const tray = { type: 'tray', key: 'more', parameters: { trayType: 'static', child, content: field } };
  const shop = await open(() => [tray, field], {
    '/street'({ street = '' }) {
      receivedTexts.push(street);
      return receivedTexts.length === 1 ? { ...unansweredResult, takes: 5000 } : {};
    },
  });
  const write = async (place: string, words: string) => {
    // An empty place finds the field on the page while the tray is closed, and `[data-overlay]`
    // finds the one in the tray.
    shop.find(`${place} input[name=street]`)?.focus();
    document.execCommand('insertText', false, words);
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    await advanceTime(300);
  };
  await write('', 'Elm');
  await shop.press('[data-testid="more_gesture_detector"]');
  await write('[data-overlay]', 'Oak');
  await advanceTime(10_000);
  // Gives the app another occasion to send what has failed. `Elm` must not use it, because it
  // would overwrite the newer `Oak`.
  shop.pages.resendFailedCallsAndReloadOutdatedPages();
  await advanceTime(10_000);
  // How often `Elm` is sent before `Oak` is left open. What counts is that the shop's last text is
  // the newest one.
  expect([receivedTexts.includes('Elm'), receivedTexts.at(-1)]).toEqual([true, 'Oak']);
  shop.close();
});

test.each([
  ['before the first answer', 700],
  ['after the answer', 5000],
])('a chip that filters the page matches the response, although it was tapped a second time %s', async (_, pause) => {
  // The delays of the first three responses: the first load, then those after the taps. A pause of
  // 700 ms ends before the 3000 ms of the second response are over, a pause of 5000 ms after that.
  const times = [100, 3000, 3500];
  const choose = { type: 'get', url: 'action:update_page_parameters' };
  const shop = await openTestShopBehindNetwork(async ({ parameters: { kind = 'all' } }) => {
    await delay(times.shift() ?? 100);
    const chips = ['all', 'cakes'].map((label) => {
      const parameters = { label, selected: label === kind, onTap: { ...choose, parameters: { kind: label } } };
      return { type: 'chip', key: label, parameters };
    });
    return { render: [{ type: 'page', body: chips }] };
  });
  shop.device.store.write('persistent:track_permission', 'disabled');
  await advanceTime(5000);
  for (const time of [pause, 5000]) {
    shop.all('[aria-pressed]')[1]?.click();
    await advanceTime(time);
  }
  // Both taps hit `cakes`, and a page for that filter has this chip selected. If the second tap
  // merely flipped the chip, it would contradict the list.
  expect(shop.all('[aria-pressed]').map(({ ariaPressed }) => ariaPressed)).toEqual(['false', 'true']);
  shop.close();
});

test('a chosen segment stays selected, although each response contains the control with its first segment selected', async () => {
  const box = (time = 'Day') => {
    const look = { type: 'get', url: '/sales' };
    // The selection is `left` in every response, even in the one for `Week`, so the document never
    // confirms the shopper's choice.
    const times = { items: ['Day', 'Week'], initialSelection: 'left', onChanged: look };
    const children = [
      { type: 'segmentedControls', key: 'time', parameters: times },
      { type: 'text', key: 'list', parameters: { text: `Sales of the ${time}` } },
    ];
    return { type: 'column', parameters: { nodeId: 'sales', children } };
  };
  const shop = await openTestShopBehindNetwork(async ({ path, parameters: { selectedItem } }) => {
    if (path !== '/sales') return { render: [{ type: 'page', body: [box()] }] };
    // The update replaces the whole column, including the control that has asked for it. The
    // choice has to move on to the new control.
    return { action: { partialUpdates: [{ targetNodeId: 'sales', widget: box(selectedItem) }] } };
  });
  await advanceTime(5000);
  shop.all('input')[1]?.click();
  await advanceTime(5000);
  const isChosen = shop.all('input').map((input) => (input as HTMLInputElement).checked);
  expect([shop.all('[data-testid=list]')[0]?.textContent, ...isChosen]).toEqual(['Sales of the Week', false, true]);
  shop.close();
});

test.each([
  ['is sent again', 'lost'],
  ['is on its way while the page loads again', 'late'],
])('the search field matches its list, although an earlier filter %s', async (_, answer) => {
  let isBad = true;
  const found = (words = '') => ({
    type: 'text',
    key: 'found',
    parameters: { nodeId: 'found', text: `Found ${words}` },
  });
  const field = (words?: string) => ({
    type: 'search',
    key: 'words',
    parameters: { formId: 'words', text: words, onChanged: { type: 'get', url: '/words' } },
  });
  const chip = { label: 'Low', formId: 'low', onTap: { type: 'get', url: 'action:update_page_parameters' } };
  const shop = await openTestShopBehindNetwork(async ({ path, parameters: { words, low } }) => {
    if (path === '/words') return { action: { partialUpdates: [{ targetNodeId: 'found', widget: found(words) }] } };
    if (isBad && low === 'true') {
      if (answer === 'lost') return undefined;
      // Reset before the delay, so only the first filtered page is late. In the other row, it
      // stays true, and filtered pages get lost until the test ends that itself.
      isBad = false;
      await delay(3000);
    }
    const filter = { type: 'chip', key: 'low', parameters: { ...chip, selected: low === 'true' } };
    return { render: [{ type: 'page', body: [field(words), filter, found(words)] }] };
  });
  shop.device.store.write('persistent:track_permission', 'disabled');
  await advanceTime(5000);
  const [input] = shop.all<HTMLInputElement>('input');
  const type = async (words: string) => {
    input?.select();
    document.execCommand('insertText', false, words);
    input?.blur();
    await advanceTime(1000);
  };
  await type('fern');
  // The filter is tapped while the field says `fern`. A page that is answered for that text would
  // put `fern` back into the field and the list.
  shop.all('[aria-pressed]')[0]?.click();
  await type('rose');
  // One second has passed since the tap, and the filtered page needs three, so this reload
  // overlaps with it.
  if (answer === 'late') shop.pages.topPage?.sendChangesAndReloadWhenVisible('quietly');
  await advanceTime(60_000);
  isBad = false;
  shop.pages.resendFailedCallsAndReloadOutdatedPages();
  await advanceTime(5000);
  const [words, filter, list] = ['input', '[aria-pressed]', '[data-testid=found]'].map((part) => shop.all(part)[0]);
  // The field, the chip and the list must agree on the latest of everything: the second text and
  // the filter that was tapped before it.
  expect([(words as HTMLInputElement).value, filter?.ariaPressed, list?.textContent]).toEqual([
    'rose',
    'true',
    'Found rose',
  ]);
  shop.close();
});

test.each([
  ['goes back to the previous one', 'Saturday', 5000],
  ['goes back to the first one, if the previous one is refused, too', 'Friday', 300],
])('after a refused filter, the control %s, whatever the page has loaded meanwhile', async (_, left, pause) => {
  const shop = await openTestShopBehindNetwork(async ({ path, parameters }) => {
    await delay(500);
    const day = path === '/list' ? parameters.day : days[0];
    // Refuses each day except the one that the control is expected to end on. In the first row,
    // Saturday is accepted and the last choice refused, in the second row both are refused.
    if (path === '/list' && day !== left) return { responseCode: 422 };
    const parts = { formId: 'day', groupValue: day, radios, onChanged: { type: 'get', url: '/list' } };
    const like = buttonNode('like', post('/like'));
    const found = { type: 'text', key: 'found', parameters: { text: day } };
    return { render: [{ type: 'page', body: [{ type: 'radioGroup', key: 'day', parameters: parts }, found, like] }] };
  });
  shop.device.store.write('persistent:track_permission', 'disabled');
  await advanceTime(5000);
  const choose = (place: number) => shop.all('[type=radio]')[place]?.click();
  choose(1);
  // An answer takes 500 ms. After 5000 ms, the first choice is settled. After 300 ms, it is still
  // open, so the next choice is made on top of a value that will be refused, too.
  await advanceTime(pause);
  // The answer to `/like` carries a page with the first day, like each one outside `/list`. The
  // control must not mistake that day for the last accepted one.
  shop.all('button')[0]?.click();
  choose(2);
  await advanceTime(10_000);
  const chosen = shop.all<HTMLInputElement>('[type=radio]').findIndex(({ checked }) => checked);
  expect([days[chosen], shop.all('[data-testid=found]')[0]?.textContent]).toEqual([left, left]);
  shop.close();
});
