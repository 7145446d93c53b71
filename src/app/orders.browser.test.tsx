/*
 * Runs a one-page shop against simulated request handlers under fake timers, so that choices,
 * reloads and orders can overlap at chosen moments. `openCart` holds the day that the shop has
 * stored: drawing the page reads it, a choice writes it after a delay, and an order is compared
 * with it. The tests press controls while an answer or a reload may still be on its way, let time
 * pass, and then compare the orders that arrived with the page or the messages. The last two tests
 * open shops of their own, for a button whose text changes and for a number that buttons add up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ExpressionBinding } from '../engine/actions/records';
import { failedResult } from '../engine/actions/response';
import { delay } from '../platform/timeLimits';
import { type days, openOnePageShop, post, radios, set, state } from './onePageShop';
import { advanceTime, buttonNode } from './testShop';

/*
 * Checks that an order contains what the shopper saw and chose when they pressed the button, however slow the shop is.
 * Otherwise it must not be sent, and the shopper must read why.
 */
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

type Day = (typeof days)[number];

interface Options {
  /** How long it takes until the shop has stored a choice, in milliseconds. */
  readonly takes?: number;
  /**
   * The shop answers a choice with a failure, and the stored day stays as it was.
   */
  readonly refuses?: boolean;
  readonly inForm?: boolean;
  /**
   * Adds a second group of the same days in a tray, beside the one on the page. Both use the form
   * id "day", so an order could pick up the choice of either.
   */
  readonly inTray?: boolean;
}

/**
 * Opens a shop that delivers on Friday until the shopper chooses another day. In a form or a tray, the radio buttons
 * have a name, and an order also contains the chosen day.
 */
async function openCart({ takes = 100, refuses = false, inForm = false, inTray = false }: Options) {
  let storedDay: Day = 'Friday';
  const ordered: (string | undefined)[] = [];
  // The group reads `storedDay` each time the page is drawn. A reload that overtakes a slow choice
  // therefore brings back the old day from the shop.
  const group = (key: string) => ({
    type: 'radioGroup',
    key,
    parameters: {
      formId: inForm || inTray ? 'day' : undefined,
      groupValue: storedDay,
      radios,
      onChanged: post('/day'),
    },
  });
  const shop = await openOnePageShop(
    () => {
      const child = { type: 'text', parameters: { text: 'Other days' } };
      const tray = { type: 'tray', key: 'tray', parameters: { trayType: 'static', child, content: group('in tray') } };
      const children = [group('day'), ...(inTray ? [tray] : [])];
      return [
        ...(inForm ? [{ type: 'form', parameters: { children } }] : children),
        buttonNode('order', post('/order')),
        {
          type: 'toggle',
          key: 'heart',
          parameters: { label: 'Heart', onTrue: post('/heart'), onFalse: post('/heart') },
        },
        buttonNode('again', { type: 'get', url: 'action:reload_page' }),
      ];
    },
    {
      '/day'({ value = '', day = value }) {
        if (refuses) return { ...failedResult, takes };
        // The delay isn't awaited, because the handler has to return the duration of its answer at
        // once. With `takes` at 100, the day is stored after 100 ms and the answer is due after
        // 110 ms, so a page that has the answer can rely on the stored day.
        void delay(takes).then(() => {
          storedDay = day as Day;
        });
        return { takes: takes + 10 };
      },
      '/order'({ day = storedDay }) {
        // An order without a day, as from a cart without a form or tray, gets the stored one. If
        // the order names another day than the shop has, the entry says so, for example "Saturday,
        // and the shop has Friday", and the comparison with plain "Saturday" fails.
        ordered.push(day === storedDay ? storedDay : `${day}, and the shop has ${storedDay}`);
        return {};
      },
      '/heart': () => ({}),
    },
  );
  const messages: string[] = [];
  // When a message disappears, `current()` is undefined. The empty array then flattens to nothing,
  // so only messages that were shown are recorded.
  shop.messages.subscribe(() => messages.push(...[shop.messages.current()?.message ?? []].flat()));
  return {
    ...shop,
    ordered,
    messages,
    /** Changes the day as if the shopper did it on another phone. */
    changeDay(day: Day) {
      // Changes only what the shop has stored. The open page shows the new day after it has been
      // drawn again.
      storedDay = day;
    },
  };
}

type Cart = Awaited<ReturnType<typeof openCart>>;

test.each<[name: string, options: Options, steps: (cart: Cart) => Promise<void>]>([
  [
    'the page reloads without the slow choice, and the shopper likes something after ordering',
    { takes: 4000 },
    async (cart) => {
      await cart.press('[data-testid=again_button]', 1500);
      await cart.press('[data-testid=order_button]', 100);
      await cart.press('[role=switch]', 100);
    },
  ],
  [
    'the response to the choice arrives while the page reloads',
    { takes: 4000 },
    async (cart) => {
      await cart.press('[data-testid=again_button]', 2900);
      await cart.press('[data-testid=again_button]', 20);
      await cart.press('[data-testid=order_button]', 20);
    },
  ],
  [
    'the cart is closed and opened again while the choice is on its way',
    { takes: 6000, inForm: true },
    async (cart) => {
      cart.back();
      cart.go('/cart');
      await advanceTime(1500);
      // The shop needs 6000 ms to store the choice, so the reopened page can't have got Saturday
      // from `storedDay`, which is still Friday.
      expect(cart.day()).toBe('Saturday');
      await cart.press('[data-testid=order_button]', 100);
    },
  ],
])('the chosen day is ordered exactly once when %s', async (_, options, steps) => {
  const cart = await openCart(options);
  cart.go('/cart');
  await advanceTime(1000);
  await cart.choose('Saturday');
  await steps(cart);
  // Waits longer than the slowest choice takes, so that a second order or a late message would
  // also be recorded before the comparison.
  await advanceTime(15_000);
  expect([cart.ordered, cart.messages, cart.day()]).toEqual([['Saturday'], [], 'Saturday']);
  cart.close();
});

test('an order contains the day on the page, and not an older choice in a closed tray', async () => {
  const cart = await openCart({ inTray: true });
  await cart.press('[data-testid=tray_gesture_detector]');
  // While the tray is open, the document contains both groups. Radio buttons inside an inert
  // element are skipped, and so is the day that is already chosen.
  const saturday = cart
    .all<HTMLInputElement>('[type=radio]')
    .find((radio) => !radio.closest('[inert]') && !radio.checked);
  saturday?.click();
  await advanceTime(1000);
  cart.navigation.closeOverlays();
  await expect.poll(() => cart.find('[data-overlay]')).toBe(undefined);
  // The shop now has another day than the one chosen in the tray. If the order took the tray's old
  // choice, the entry would be "Saturday, and the shop has Sunday".
  cart.changeDay('Sunday');
  await cart.press('[data-testid=again_button]');
  await cart.press('[data-testid=order_button]');
  expect([cart.day(), cart.ordered]).toEqual(['Sunday', ['Sunday']]);
  cart.close();
});

test('an order isn’t sent when the choice before it is refused, and the next press orders what the page then shows', async () => {
  const cart = await openCart({ refuses: true, takes: 1000 });
  await cart.choose('Saturday');
  // The order is pressed while the choice is unanswered. The 5000 ms outlast the refusal, which
  // takes 1000 ms, so the order has had time to be dropped and the page to return to Friday.
  await cart.press('[data-testid=order_button]', 5000);
  expect([cart.ordered, cart.messages.length > 0, cart.day()]).toEqual([[], true, 'Friday']);
  await cart.press('[data-testid=order_button]');
  expect(cart.ordered).toEqual(['Friday']);
  cart.close();
});

interface Tap {
  /**
   * A text that the tap itself puts on the button, before the answer to the order.
   */
  readonly textAfterTap?: string;
  readonly leavesPage?: boolean;
}

// The order may only arrive if the reloaded button promises what the shopper pressed. A text that
// changed from $8 to $9 stops it, but a text that the tap itself has set doesn't count as a
// change.
test.each<[button: string, orders: number, textAfterReload: string, tap: Tap]>([
  ['still has the same text', 1, 'Order for $8', {}],
  ['has another text', 0, 'Order for $9', {}],
  ['would still have the same text without the tap', 1, 'Order for $8', { textAfterTap: 'One moment' }],
  ['would have another text without the tap', 0, 'Order for $9', { textAfterTap: 'One moment' }],
  ['is gone, because the shopper has left the page', 1, 'Order for $8', { leavesPage: true }],
])('when the order button %s after a reload, the shop gets %i orders from before', async (...row) => {
  const [, expectedOrders, textAfterReload, { textAfterTap, leavesPage }] = row;
  let text = 'Order for $0';
  let orders = 0;
  const setText = (value: string) => set('order', 'text', value);
  const shop = await openOnePageShop(
    () => {
      const context = state('order', { text });
      const onTap = post('/order', { reactions: textAfterTap ? [setText(textAfterTap)] : [] });
      const parameters = { text: { value: '', reactivePath: 'text' }, context, onTap };
      return [{ type: 'button', key: 'order', parameters }, buttonNode('plus', post('/plus'))];
    },
    {
      '/plus'() {
        text = 'Order for $8';
        // The answer changes the text on the open page directly, without a reload.
        return { reactions: [ExpressionBinding.read(setText(text))] };
      },
      '/order'() {
        orders++;
        return {};
      },
    },
  );
  shop.go('/cart');
  await advanceTime(1000);
  await shop.press('[data-testid=plus_button]');
  expect(shop.find('[data-testid=order]')?.textContent).toBe('Order for $8');
  // From here on the shop draws the new text, while the open page still shows $8. The reload has
  // to be requested before the press, so that the order meets a page that is about to change.
  text = textAfterReload;
  shop.pages.topPage?.sendChangesAndReloadWhenVisible();
  await shop.press('[data-testid=order_button]', 10);
  if (leavesPage) shop.back();
  await advanceTime(5000);
  expect(orders).toBe(expectedOrders);
  shop.close();
});

test('a number that buttons have set is reset once an order has sent it', async () => {
  const booked: (string | undefined)[] = [];
  const seats = { operation: 'sum', targetId: 'seats', path: 'count', value: 1, tempVarName: 'more' };
  // Adds 1 to the count, keeps the sum in the variable `more`, and writes it back to the state.
  // Two presses lead from 0 over 1 to 2.
  const plus = { type: 'internal', mathematicalReactions: [seats], reactions: [set('seats', 'count', '[var:more]')] };
  const count = { value: '', reactivePath: 'count' };
  const shop = await openOnePageShop(
    () => [
      { type: 'text', key: 'seats', parameters: { text: count, context: state('seats', { count: 0 }) } },
      buttonNode('plus', plus),
      buttonNode('book', post('/book', { parameters: { fromContext: 'seats' } })),
    ],
    {
      '/book'({ count }) {
        booked.push(count);
        // The reload draws the page with a count of 0 again. Without a reset, the 2 from the
        // buttons would remain, and the next booking would send it once more.
        return { reload: true };
      },
    },
  );
  for (const name of ['plus', 'plus', 'book']) await shop.press(`[data-testid=${name}_button]`, 2000);
  expect([booked, shop.find('[data-testid=seats]')?.textContent]).toEqual([['2'], '0']);
  shop.close();
});
