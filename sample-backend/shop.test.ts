/*
 * Exercises the shop's page, cart, search, gift and delivery handlers by calling them directly
 * with handmade requests, without a server. Most tests change the stored state through requests,
 * then render a page and look for strings or nodes in its JSON. The handlers keep carts, orders
 * and delivery details between calls, so the order of requests within a test matters, and some
 * data outlives a test. Only the clock and the default owner's cart are reset before each one;
 * tests that need an unknown address clear it themselves.
 */
import { existsSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { handleCartRequest } from './cartPage';
import { formatCentsAsDollars } from './catalogue';
import { orderButton } from './checkout';
import { formatDayOrEnglishToday } from './deliveryTimes';
import { setGiftCountsIfPointsSuffice } from './gifts';
import { moveDataToAccount } from './identity/visitor';
import { translate } from './languages/translate';
import { searchProducts } from './search';
import { answerPageRequest, shopPageNames } from './shop';
import type { ShopRequest } from './shopRequest';

/** Sets the shop's clock. */
const setShopClock = (time: string) => vi.useFakeTimers({ now: new Date(time), toFake: ['Date'] });

beforeEach(() => {
  // The time has no zone, so it is read as local time, and the hours in the tests hold in every
  // time zone. Only Date is faked; real timers keep running.
  setShopClock('2026-12-31T12:00');
  handleCartRequest(createRequest('empty'));
});

/**
 * Owner and phone are the same here, which stands for a visitor who hasn't signed in. Tests spread
 * the result and replace ownerId to act as somebody else. The empty baseUrl makes addresses start
 * with "/", which the link test relies on.
 */
const createRequest = (name: string, fields: Readonly<Record<string, string>> = {}): ShopRequest => ({
  baseUrl: '',
  language: 'en-US',
  name,
  fields,
  ownerId: 'phone',
  phoneId: 'phone',
  pagesFolder: undefined,
});

/** Returns all strings that are stored under a key, at any depth. */
function valuesOf(key: string, document: unknown): string[] {
  // The null check is needed because typeof null is "object". Strings and numbers end the
  // recursion here too.
  if (typeof document !== 'object' || document === null) return [];
  // Object.entries also walks through arrays, by index. A matching key whose value is an object is
  // not collected but searched further, so texts that are bound to a state can be found inside it.
  return Object.entries(document).flatMap(([name, value]) =>
    name === key && typeof value === 'string' ? [value] : valuesOf(key, value),
  );
}

/** Returns the parameters of all nodes of a type, at any depth. */
function parametersOf(type: string, document: unknown): Readonly<Record<string, unknown>>[] {
  if (typeof document !== 'object' || document === null) return [];
  // The node's own parameters come before those of its descendants, so results are in document
  // order. The test of delivery times depends on this when it takes the last matching group.
  const own = 'type' in document && document.type === type && 'parameters' in document ? [document.parameters] : [];
  return [...(own as object[]), ...Object.values(document).flatMap((value) => parametersOf(type, value))] as never;
}

test('every link in the shop leads to an existing page, and every picture exists', () => {
  // A product in the cart lets the crawl see the cart and checkout in their filled state.
  handleCartRequest(createRequest('change', { identifier: 'cola', quantity: '1' }));
  // This set is both the queue and the record of visited pages. A for-of loop over a Set also
  // visits entries that are added while it runs, and adding an address twice has no effect, so the
  // crawl ends once no new link turns up.
  const addresses = new Set(['/home']);
  // The page "/licenses" is part of the app, not of the shop.
  const isShops = (url: string) => /^\/(?!api\/|licenses$)/.test(url);
  const pictures = new Set<string>();
  for (const address of addresses) {
    // The host only serves to parse a relative address. For example, "/product?id=cola" becomes
    // the name "product" and the fields { id: 'cola' }.
    const { pathname, searchParams } = new URL(address, 'http://shop');
    const page = answerPageRequest(createRequest(pathname.slice(1), Object.fromEntries(searchParams)));
    expect(page, address).toBeDefined();
    for (const url of valuesOf('url', page)) if (isShops(url)) addresses.add(url);
    for (const path of valuesOf('path', page)) if (path.startsWith('/api/pictures/')) pictures.add(path);
  }
  // Without this lower bound, the test would also pass if the crawl stopped after a few pages, for
  // example because links moved to a key other than "url".
  expect(addresses.size).toBeGreaterThan(30);
  // Turns "/api/pictures/NAME" into "./pictures/NAME" and resolves it against the folder of this
  // test, so the pictures must lie beside it on disk.
  const missing = [...pictures].filter((path) => !existsSync(new URL(path.replace('/api/', './'), import.meta.url)));
  expect(missing).toEqual([]);
});

test.each(['en-US', 'es-CO', 'ar-EG'])(
  'in %s, the accessible names of buttons contain their visible text',
  (language) => {
    handleCartRequest(createRequest('change', { identifier: 'cola', quantity: '3' }));
    // One id serves all pages, and those that don't need it ignore it. A page that can't be built
    // yields undefined, in which parametersOf finds nothing.
    const pages = shopPageNames.map((name) =>
      translate(answerPageRequest(createRequest(name, { id: 'beer' })), language),
    );
    // A text that is bound to the page's state is an object with the initial value.
    const words = (text: unknown) =>
      (typeof text === 'object' ? valuesOf('value', text)[0] : text) as string | undefined;
    const [groups, buttons] = ['radioGroup', 'button'].map((type) => parametersOf(type, pages));
    // Collecting the labels in a set reduces the check to one question: is there a radio group
    // without a label?
    expect(new Set(groups?.map(({ semanticLabel }) => semanticLabel))).not.toContain(undefined);
    const named = buttons?.filter(({ semanticLabel }) => semanticLabel) ?? [];
    expect(named.length).toBeGreaterThan(20);
    // A button without a visible text passes, because every string includes the empty string. The
    // comparison is case-sensitive and runs on translated texts, so label and text must be
    // translated consistently.
    expect(named.filter(({ text, semanticLabel }) => !words(semanticLabel)?.includes(words(text) ?? ''))).toEqual([]);
  },
);

test('changing the cart updates every node that shows a part of it', () => {
  handleCartRequest(createRequest('change', { identifier: 'cola', quantity: '2' }));
  const shown = ['home', 'product', 'cart', 'checkout'].flatMap((name) =>
    valuesOf('nodeId', answerPageRequest(createRequest(name, { id: 'cola' }))),
  );
  // Returns the ids of the updated nodes in the order of the response. It throws if the response
  // has no partial updates, which also fails the test.
  const changedBy = (name: string, fields = {}) => {
    const updates = handleCartRequest(createRequest(name, fields))?.action?.partialUpdates as {
      targetNodeId: string;
    }[];
    return updates.map(({ targetNodeId }) => targetNodeId);
  };
  const changed = changedBy('change', { identifier: 'cola', quantity: '1' });
  // Changing the cart doesn't update the total and the order button, because a shopper may be about to tap on it. They
  // are updated when an order is refused because its total is outdated.
  const order = ['order-sums', 'order-button'];
  // A total of 1 cent is outdated, so the order is refused. The refusal must send the same updates
  // as a cart change, in the same order, followed by the two that a cart change leaves out.
  expect(changedBy('order', { total: '1' })).toEqual([...changed, ...order]);
  expect(changed).toHaveLength(6);
  // Each updated id must occur on at least one of the four pages; otherwise an update would target
  // a node that doesn't exist.
  expect(shown).toEqual(expect.arrayContaining([...changed, ...order]));
});

test('"Add" doesn’t reduce the amount when the page is older than the cart', () => {
  // After "empty", adding gives 1. After "change" to 5, the same request must leave 5, because a
  // page that still shows "Add" may not know about the five.
  const amountAfter = (name: string) => {
    handleCartRequest(createRequest(name, { identifier: 'cola', quantity: '5' }));
    handleCartRequest(createRequest('add', { identifier: 'cola' }));
    // The lookbehind takes the digits after the first "initialValue" on the cart page, which is
    // the amount of the only product in the cart.
    return JSON.stringify(answerPageRequest(createRequest('cart'))).match(/(?<="initialValue":)\d+/)?.[0];
  };
  expect([amountAfter('empty'), amountAfter('change')]).toEqual(['1', '5']);
});

// The rows cover an empty search, upper case, a double space, and "ola", which occurs inside
// "cola" but not at the beginning of a word.
test.each([
  ['', 'Often bought'],
  ['COLA', 'One product'],
  ['whole  milk', 'One product'],
  ['ola', 'Nothing found'],
])('a search for "%s" only matches the beginnings of words: %s', (searchString, said) => {
  expect(JSON.stringify(searchProducts(createRequest('', { searchString })))).toContain(said);
});

test.each([
  ['en-US', 'crisps', ['chips']],
  ['en-US', 'beers', ['beer', 'beer_can']],
  // Products with the word in their name come before those with the word in their description.
  ['en-US', 'chocolate', ['chocolate', 'coffee']],
  ['en-US', 'snacks', ['chips', 'peanuts', 'popcorn', 'chocolate', 'cookies']],
  ['es-CO', 'cafe', ['coffee']],
  ['es-CO', 'frutos secos', ['peanuts']],
])('in %s, a search for "%s" finds products by synonyms, categories and plurals', (language, searchString, found) => {
  const answer = JSON.stringify(searchProducts({ ...createRequest('', { searchString }), language }));
  // Each result row has a key such as "row-beer_can"; \w also matches the underscore, so the whole
  // identifier is taken. toEqual compares the order too, so this checks the ranking as well as the
  // matches.
  expect(answer.match(/(?<="key":"row-)\w+/g)).toEqual(found);
});

test.each([
  ['en-US', '$1,187.01'],
  ['es-CO', '$\u00a01.187,01'],
  ['ar-EG', '\u200e$1,187.01\u200e'],
])('formats amounts for the language %s', (language, written) => {
  // 118701 cents are 1187 dollars and 1 cent. The amount is formatted first and adapted to the
  // language by translate, including the non-breaking space for es-CO and the invisible
  // left-to-right marks for ar-EG.
  expect(translate(formatCentsAsDollars(118701), language)).toBe(written);
});

test('an Arabic text keeps the house number on the correct side of its street', () => {
  // U+2068 and U+2069 isolate the address from the surrounding right-to-left text. Without them,
  // the number 7 could be displayed on the wrong side of the street's name.
  expect(translate('Order 3 · 7 Mill Lane', 'ar-EG')).toBe('الطلب 3 · \u20687 Mill Lane\u2069');
});

/**
 * Sets the amount instead of adding to it: 3 followed by 7 gives 7.
 */
const setCountInCart = (identifier: string, quantity: string) =>
  handleCartRequest(createRequest('change', { identifier, quantity }));

/**
 * A response without a code counts as 200, so callers can compare plain numbers. A refused choice
 * gives 409.
 */
const chooseGift = (identifier: string, quantity: string) =>
  setGiftCountsIfPointsSuffice(createRequest('', { agregated: JSON.stringify([{ identifier, quantity }]) }))
    .responseCode ?? 200;

const pageJson = (name: string, fields = {}) => JSON.stringify(answerPageRequest(createRequest(name, fields)));

const deliveryDetails = {
  name: 'Ana',
  street: '1 Mill Lane',
  phone: '555 0100',
  payment: 'card',
  date: 'today',
  time: 'As soon as possible',
};

/** Sends the requests that the checkout sends when the shopper fills in these fields one after the other. */
function saveFieldsOneByOne(fields: Readonly<Record<string, string>>): void {
  // Each request carries all the fields, as a page's form does, but "about" names the one to be
  // saved. One request per field is therefore needed to store them all.
  for (const about of Object.keys(fields)) handleCartRequest(createRequest('delivery', { ...fields, about }));
}

/** Returns the request that the checkout sends when the shopper presses the order button. */
function createOrderRequest(fields: object = {}): ShopRequest {
  // Renders the button anew, so the total and the key of the order belong to the cart at this
  // moment. Fill the cart before calling this, and keep the result to imitate a page that has
  // become old.
  const { onTap } = orderButton(createRequest('checkout')).parameters as { onTap: { parameters: object } };
  // Later spreads win: a test's fields replace the default details, and both replace what the
  // button sends. That is how { total: '1' } produces an outdated total.
  return createRequest('order', { ...onTap.parameters, ...deliveryDetails, ...fields });
}

/** Returns the day, time and street that a checkout page contains. */
function readDeliveryChoices(page: string) {
  // Gives an empty string if the page has no such value or an empty one, so a missing field shows
  // up as a failed comparison.
  const find = (pattern: RegExp) => pattern.exec(page)?.[1] ?? '';
  return {
    date: find(/"path":"date","value":"([^"]+)/),
    time: find(/"path":"time","value":"([^"]+)/),
    street: find(/"path":"street","value":"([^"]+)/),
  };
}

/** Returns the page of the order that a response opens. */
function openOrderPage(answer: ReturnType<typeof handleCartRequest>): string {
  const { goTo } = answer?.action ?? {};
  // Fails early if the order was refused, as a refusal has no such address. From
  // "/thanks?number=7", the next line keeps "7".
  expect(goTo).toMatch(/^\/thanks\?number=\d+$/);
  return pageJson('thanks', { number: String(goTo).replace(/.*=/, '') });
}

// The payment method "toString" is a name that every plain object inherits, so it would pass a
// lookup that doesn't check for own properties.
test.each<[why: string, said: string, fields: Readonly<Record<string, string>>]>([
  ['a cart below the minimum order value', 'We deliver products for $10.00 or more.', {}],
  ['an outdated total', 'Your cart has changed', { total: '1' }],
  ['no address', 'look at your address', { street: ' ' }],
  ['a street without a number', 'look at your address', { street: 'Mill Lane' }],
  ['an unknown street', 'look at your address', { street: '5 Mil Lane' }],
  ['a phone number without digits', 'look at your phone number', { phone: 'abc' }],
  ['a day in the past', 'at that time any more', { date: '2026-01-01', time: '10:00 – 10:30' }],
  ['an unknown delivery time', 'at that time any more', { time: 'Yesterday' }],
  ['an unknown payment method', 'how to pay', { payment: 'toString' }],
])('refuses an order with %s', (_, said, fields) => {
  // One cola is below the minimum order value and three are enough, so the other rows can reach
  // the refusal that they are about.
  setCountInCart('cola', said.startsWith('We deliver') ? '1' : '3');
  // A fractional amount must not change the cart. If it were cut down to 1, the other rows could
  // be refused for the minimum value instead of their own reason.
  setCountInCart('cola', '1.5');
  expect(handleCartRequest(createOrderRequest(fields))?.action).toMatchObject({
    overlayMessage: { message: expect.stringContaining(said) },
  });
  // A refusal must leave the cart filled, so that the shopper can correct the details and order
  // again.
  expect(pageJson('cart')).not.toContain('Your cart is empty');
});

test.each([
  ['5 Mil Lane', 'Did you mean Mill Lane?'],
  ['3 Windmill Lane', 'Did you mean Mill Lane?'],
  ['lighthous rd 4', 'Did you mean Lighthouse Road?'],
  ['Flat B, 7 mill  lane', undefined],
])('suggests a street when the address "%s" is unknown: %s', (street, fault) => {
  const faultIn = (document: unknown) => /Did you mean [^?]+\?/.exec(JSON.stringify(document))?.[0];
  setCountInCart('cola', '3');
  // Saved addresses outlive a test, so the one from the previous row is cleared first.
  saveFieldsOneByOne({ street: '' });
  const answer = handleCartRequest(createRequest('delivery', { street, about: 'street' }));
  const pages = ['street', 'checkout'].map((name) => answerPageRequest(createRequest(name)));
  // The suggestion must be the same in four places: the answer to saving the field, the address
  // page, the checkout, and the answer to the address form. For the valid last row, all four must
  // have none.
  expect([answer, ...pages, handleCartRequest(createRequest('street', { street }))].map(faultIn)).toEqual(
    Array(4).fill(fault),
  );
});

test('an order contains what the checkout showed, and empties the cart', () => {
  setCountInCart('cola', '3');
  // From four cartons on, milk costs 99 cents instead of 119.
  setCountInCart('milk', '3');
  expect(pageJson('cart')).toContain('from 4: $0.99');
  setCountInCart('milk', '7');
  expect(pageJson('cart')).not.toContain('from 4');
  const answer = handleCartRequest(createOrderRequest());
  // The checkout must not change before the next page is visible.
  expect(answer?.action).not.toHaveProperty('partialUpdates');
  const thanks = openOrderPage(answer);
  // Seven cartons at 99 cents are $6.93, which shows that the lower price applies to all of them
  // and not just from the fourth on. Filtering for absent words makes a failure name what is
  // missing.
  expect(['7 × Whole milk', '$6.93', '1 Mill Lane', '$22.39'].filter((words) => !thanks.includes(words))).toEqual([]);
  expect(pageJson('cart')).toContain('Your cart is empty');
  // If the response to an order gets lost, the checkout shows the order instead of an empty cart.
  expect(pageJson('checkout')).toContain('It goes to 1 Mill Lane.');
  expect(pageJson('product', { id: 'cola' })).toContain('Add to cart');
  const [number = ''] = thanks.match(/(?<="Order )\d+/) ?? [];
  // Knowing the number of an order isn't enough: another owner must not see its address.
  expect(
    JSON.stringify(answerPageRequest({ ...createRequest('thanks', { number }), ownerId: 'another' })),
  ).not.toContain('1 Mill Lane');
});

test('an order that arrives twice is placed once, but the same products can be ordered again to another address', () => {
  setCountInCart('cola', '3');
  const first = createOrderRequest();
  const { goTo } = handleCartRequest(first)?.action ?? {};
  // The cart is filled again before the same request is repeated. The repetition must still lead
  // to the first order instead of buying the new contents.
  setCountInCart('cola', '3');
  const again = handleCartRequest(first);
  expect(openOrderPage(again)).toContain('1 Mill Lane');
  expect(again?.action).toMatchObject({ goTo });
  expect(again?.action).not.toHaveProperty('overlayMessage');
  // The shopper got no response, changed the address and tried again.
  const late = handleCartRequest({ ...first, fields: { ...first.fields, street: '2 Mill Lane' } });
  expect(openOrderPage(late)).toContain('1 Mill Lane');
  expect(late?.action).toMatchObject({ overlayMessage: { message: expect.stringContaining('as it stands here') } });

  // An order from another tab, or from a page that was loaded before the order, has a different key.
  const elsewhere = createOrderRequest({ street: '2 Mill Lane' });
  // Both requests were built from the same cart before either was sent. This one places the order
  // and empties the cart, so the other must open that order and not fail or place a second one.
  const next = openOrderPage(handleCartRequest(createOrderRequest({ street: '2 Mill Lane' })));
  expect(next).toContain('2 Mill Lane');
  expect(openOrderPage(handleCartRequest(elsewhere))).toBe(next);
});

test('offers no delivery times in the past, and refuses an order whose time has passed since the page was loaded', () => {
  const times = () => {
    const groups = parametersOf('radioGroup', answerPageRequest(createRequest('checkout')));
    // Takes the last group for the time and shortens "13:00 – 13:30" to "13:00". "As soon as
    // possible" has no dash and stays as it is.
    return valuesOf(
      'label',
      groups.findLast(({ formId }) => formId === 'time'),
    ).map((time) => time.replace(/ –.*/, ''));
  };
  const day = () => pageJson('checkout').match(/Today|Friday, January 1/)?.[0];
  setCountInCart('cola', '3');
  expect([day(), times()]).toEqual(['Today', ['As soon as possible', '13:00', '18:00', '20:00']]);
  setShopClock('2026-12-31T19:59');
  // Built one minute before the period begins, while it was still on offer, and sent when it has
  // just begun. The start itself already counts as too late.
  const late = createOrderRequest({ time: '20:00 – 20:30' });
  setShopClock('2026-12-31T20:00');
  expect(handleCartRequest(late)?.action).toMatchObject({
    overlayMessage: { message: expect.stringContaining('at that time any more') },
    partialUpdates: expect.arrayContaining([expect.objectContaining({ targetNodeId: 'delivery-time' })]),
  });
  expect([day(), times()]).toEqual(['Today', ['As soon as possible']]);
  setShopClock('2026-12-31T23:34');
  // The shop is closed for the night, so the checkout moves on to the next day with all its
  // periods and without "As soon as possible".
  expect([day(), times()]).toEqual(['Friday, January 1', ['10:00', '13:00', '18:00', '20:00']]);
  expect(pageJson('home')).not.toContain('25 minutes');
  // An open page is updated when the shopper returns to the app.
  expect(JSON.stringify(handleCartRequest(createRequest('show')))).toContain('Opens at 8:00');
  expect(pageJson('cart')).toContain('Friday, January 1 · 10:00 – 10:30');
  // The default details ask for today, as soon as possible, which can't be fulfilled after closing
  // time.
  expect(handleCartRequest(createOrderRequest())?.action?.goTo).toBeUndefined();
  setShopClock('2027-01-01T07:30');
  // The date is now that of the new day, but the shop opens at 8:00, so immediate delivery isn't
  // offered yet.
  expect([day(), times()]).toEqual(['Today', ['10:00', '13:00', '18:00', '20:00']]);
});

test.each([
  ['07:59', 1],
  ['22:29', 1],
  ['22:30', 9.5 * 60],
])('a page that was opened at %s updates itself when the shop opens or closes', (time, minutes) => {
  setShopClock(`2026-12-31T${time}`);
  // The rows give the minutes until the next change: 07:59 to 8:00 and 22:29 to 22:30 are 1
  // minute, or 60000 milliseconds. From 22:30 to 8:00 are 9.5 hours, or 34200000.
  const next = `"timeInMilliseconds":${minutes * 60_000}`;
  const pages = [pageJson('home'), pageJson('cart'), JSON.stringify(handleCartRequest(createRequest('show')))];
  expect(pages.filter((page) => !page.includes(next))).toEqual([]);
});

test('the chosen delivery day applies to the current order, but not to the next one', () => {
  // Matches the day as a plain text and also as the initial value of a text that is bound to the
  // page's state.
  const line = new RegExp(`"text":({"value":)?"${formatDayOrEnglishToday('2027-01-05', 'en-US')}"`);
  setCountInCart('cola', '3');
  const answer = handleCartRequest(createRequest('day', { selectedDay: '2027-01-05T00:00:00.000Z' }));
  // Saving another field in between must not reset the chosen day.
  saveFieldsOneByOne({ name: 'Ana' });
  const before = pageJson('checkout');
  const thanks = openOrderPage(handleCartRequest(createOrderRequest({ date: '2027-01-05', time: '10:00 – 10:30' })));
  // The placed order emptied the cart, so it is filled again to get a checkout for the next order,
  // which must not show the old day.
  setCountInCart('cola', '3');
  const texts = [JSON.stringify(answer), before, thanks, pageJson('checkout')];
  expect(texts.map((text) => line.test(text))).toEqual([true, true, true, false]);
  // The calendar event has the same day.
  expect(thanks).toContain('"start":"2027-01-05T10:00"');
});

test('saving one field of the checkout keeps the others, even if the page shows older values', () => {
  setCountInCart('cola', '3');
  handleCartRequest(createRequest('day', { selectedDay: '2027-01-05T00:00:00.000Z' }));
  saveFieldsOneByOne({ street: '7 Mill Lane' });
  // This request also carries the day "today" and the street "1 Mill Lane", like a page with older
  // values. Because it is about the time, only the time may be saved.
  handleCartRequest(createRequest('delivery', { ...deliveryDetails, time: '20:00 – 20:30', about: 'time' }));
  const thanks = openOrderPage(handleCartRequest(createOrderRequest(readDeliveryChoices(pageJson('checkout')))));
  expect(thanks).toContain('"start":"2027-01-05T20:00"');
  expect(thanks).toContain('7 Mill Lane');
});

test('a refused order keeps the choices that its page showed', () => {
  setCountInCart('cola', '3');
  handleCartRequest(createRequest('day', { selectedDay: '2027-01-05T00:00:00.000Z' }));
  // The stored day is January 5, but the request says "today". The order is refused for its total,
  // and the checkout must then show the day and time of the request instead of the stored day.
  handleCartRequest(createOrderRequest({ time: '18:00 – 18:30', total: '1' }));
  expect(readDeliveryChoices(pageJson('checkout'))).toMatchObject({ date: 'today', time: '18:00 – 18:30' });
});

test.each([
  [
    'another day has been chosen in another tab',
    () => handleCartRequest(createRequest('day', { selectedDay: '2027-01-05' })),
    '12-31',
  ],
  ['a night has passed', () => setShopClock('2027-01-01T09:00'), '01-01'],
])('an order is delivered on the day that its page shows, even if %s since the page was loaded', (_, passes, day) => {
  setCountInCart('cola', '3');
  // The date is read before anything changes, so it stands for a page that is already open.
  // "Today" means the day on which the order comes in: December 31 in the first case, January 1
  // after the night.
  const { date } = readDeliveryChoices(pageJson('checkout'));
  passes();
  const thanks = openOrderPage(handleCartRequest(createOrderRequest({ date })));
  expect(thanks).toContain('"text":"Today"');
  expect(thanks).toMatch(new RegExp(`"start":"\\d{4}-${day}T`));
});

test('the page of an order shows the remaining time until the order has arrived', () => {
  const place = (time: string) => {
    setCountInCart('cola', '3');
    return String(handleCartRequest(createOrderRequest({ time }))?.action?.goTo).replace(/.*=/, '');
  };
  // Both orders are placed at 12:00, before state() moves the clock.
  const [soon, later] = [place('As soon as possible'), place('18:00 – 18:30')];
  const state = (number: string, time: string) => {
    setShopClock(`2026-12-31T${time}`);
    const page = pageJson('thanks', { number });
    const [said] = /at the time that you have chosen|in about \d+ minutes?|has arrived/.exec(page) ?? [];
    return [said, page.includes('The courier'), page.includes('"pollings":[{'), page.includes('broken or missing')];
  };
  // The calls run in the order of their times, so the clock only moves forward. The immediate
  // order is due 25 minutes after 12:00: at 12:10 there are 15 minutes left, and at 12:25 it has
  // arrived. The later one counts as arrived when its period begins at 18:00, and then the page
  // stops reloading itself.
  const states = [state(soon, '12:10'), state(soon, '12:25'), state(later, '12:25')];
  expect([...states, state(later, '17:59'), state(later, '18:00')]).toEqual([
    ['in about 15 minutes', true, true, false],
    ['has arrived', false, false, true],
    ['at the time that you have chosen', false, true, false],
    ['in about 1 minute', true, true, false],
    ['has arrived', false, false, true],
  ]);
});

test('without orders, the page invites to sign in, or says that there are none if somebody is signed in', () => {
  const alex = { id: 'new', givenName: 'Alex', email: 'alex@zuvo.example' };
  const page = (visitor?: typeof alex) =>
    JSON.stringify(answerPageRequest({ ...createRequest('orders'), ownerId: 'new', visitor }));
  expect([page(), page(alex)].map((text) => [text.includes('Sign in'), text.includes('No orders yet')])).toEqual([
    [true, false],
    [false, true],
  ]);
});

test('gifts appear in cart, checkout and order, and reduce the remaining points', () => {
  expect(chooseGift('gift-mug', '1')).toBe(200);
  expect(pageJson('cart')).toContain('1 × Mug');
  // The order of these calls matters: the mug is taken back before two towels are chosen, and with
  // the towels the points no longer suffice for a mug. A negative amount is refused, so it can't
  // win points back.
  expect([
    chooseGift('gift-mug', '0'),
    chooseGift('gift-towel', '2'),
    chooseGift('gift-mug', '1'),
    chooseGift('gift-cap', '-3'),
  ]).toEqual([200, 200, 409, 409]);
  // Cola is a product but not a gift, so it can't be had for points.
  expect(chooseGift('cola', '1')).toBe(409);
  setCountInCart('cola', '3');
  // The elements are evaluated from left to right, so the cart and checkout are rendered before
  // the order empties them.
  const pages = [pageJson('cart'), pageJson('checkout'), openOrderPage(handleCartRequest(createOrderRequest()))];
  expect(pages.filter((page) => !page.includes('2 × Beach towel') || !page.includes('1800 points'))).toEqual([]);
  expect(pageJson('gifts')).toContain('"maxPoints":200');
  expect(chooseGift('gift-cap', '1')).toBe(409);
});

test('the delivery address can be set while the cart is empty', () => {
  const say = (street: string) => handleCartRequest(createRequest('street', { street }))?.action;
  saveFieldsOneByOne({ street: '' });
  expect(pageJson('home')).toContain('Add your address');
  // An empty address and one without a house number must keep the page open; only a complete one
  // closes it.
  expect([say(''), say('Mill Lane')].filter((action) => action?.closePage)).toEqual([]);
  expect(say('8 Mill Lane')).toMatchObject({ closePage: true });
  expect(['home', 'cart'].filter((name) => !pageJson(name).includes('8 Mill Lane'))).toEqual([]);
});

test('the checkout remembers the delivery details of a phone, and moves them to the account that signs in', () => {
  const fields = { name: 'Zoë', street: '7 Mill Lane', note: 'Ring twice 😀', time: '18:00 – 18:30' };
  // Fills the owner's cart first, because the checkout is to be shown with something to order, and
  // then tells for each of the four details whether the page contains it.
  const visit = (ownerId: string) => {
    handleCartRequest({ ...createRequest('change', { identifier: 'cola', quantity: '3' }), ownerId });
    const page = JSON.stringify(answerPageRequest({ ...createRequest('checkout'), ownerId }));
    // The time is searched together with its field, because the period also appears in the list of
    // choices when it isn't selected.
    const isKnown = ({ name, street, note, time }: typeof fields) =>
      [name, street, note, `"path":"time","value":"${time}"`].map((text) => page.includes(text));
    return isKnown(fields);
  };
  const [all, none] = [Array(4).fill(true), Array(4).fill(false)];
  expect(visit('phone')).toEqual(none);
  saveFieldsOneByOne(fields);
  expect(visit('phone')).toEqual(all);
  expect(['home', 'cart'].map((name) => pageJson(name).includes('7 Mill Lane'))).toEqual([true, true]);

  moveDataToAccount('phone', 'alex');
  // The details are moved and not copied: afterwards the account has them, while the phone and an
  // unrelated owner don't.
  expect(['alex', 'carla', 'phone'].map(visit)).toEqual([all, none, none]);
  const home = (ownerId: string) =>
    JSON.stringify(answerPageRequest({ ...createRequest('home'), ownerId, phoneId: 'tablet' }));
  // The account sees its address on a tablet too, but the tablet without the account doesn't.
  expect(['alex', 'tablet'].map((device) => home(device).includes('7 Mill Lane'))).toEqual([true, false]);
  // Signing in doesn't replace the address that an account already has.
  saveFieldsOneByOne({ street: '9 Mill Lane' });
  moveDataToAccount('phone', 'alex');
  // The phone's new "9 Mill Lane" must not replace the account's "7 Mill Lane".
  expect(visit('alex')).toEqual(all);
});
