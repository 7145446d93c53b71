/*
 * Checks which button a tap reaches when the layout changes shortly before it or under the finger.
 * Most taps come from `tapAt`, which sends events with chosen times to one point near the top of
 * the screen, while `show` and its relatives swap what lies there. The redirection is installed
 * once for all tests, so the times must keep rising from one test to the next, or a tap would seem
 * to belong to an earlier one.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { tap } from '../../tests/finger';
import { openOnScreen } from '../components/testing';
import type { Content } from '../engine/pages/pageScaffold';
import { Listeners } from '../engine/state/listeners';
import { Messages } from '../services/messages/messages';
import { Notices } from '../services/messages/Notices';
import { Navigation } from '../services/navigation/navigation';
import { redirectTapsAfterLayoutShift, rememberCachedControls } from './correctMisplacedTaps';

redirectTapsAfterLayoutShift();

/**
 * Taps the button at a time in milliseconds. `meanwhile` runs while the finger is on the screen. Returns the label of
 * the pressed button.
 */
function tapAt(time: number, meanwhile = () => {}): string {
  const pressed: string[] = [];
  const recordClick = ({ target }: Event) => void pressed.push((target as Element).textContent ?? '');
  document.body.addEventListener('click', recordClick);
  const [clientX, clientY] = [innerWidth / 2, 20];
  // The element is looked up anew for each event. If `meanwhile` changes the layout, `mousedown`
  // and `click` therefore go to whatever has come under the finger. A click that is held back
  // before it reaches the body leaves the result empty.
  for (const type of ['pointerdown', 'mousedown', 'click']) {
    const event = new PointerEvent(type, { bubbles: true, cancelable: true, detail: 1, clientX, clientY });
    // `timeStamp` is read-only and inherited, so an own property has to hide it.
    Object.defineProperty(event, 'timeStamp', { value: time });
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(event);
    if (type === 'pointerdown') meanwhile();
  }
  document.body.removeEventListener('click', recordClick);
  return pressed.join();
}

const show = (name: string, around = '') => {
  document.body.innerHTML = `<div ${around}><button style="width: 100%; height: 40px"><b>${name}</b></button></div>`;
};
/** Shows another button. The current one is leaving, but is still visible above it. */
const uncover = (name: string) => {
  const leaving = document.body.firstElementChild as HTMLElement;
  // `show` empties the body, so the old element is put back afterwards. Being inert, it is passed
  // over by `elementFromPoint`, and taps land on the new button.
  show(name);
  leaving.inert = true;
  leaving.style.position = 'absolute';
  document.body.append(leaving);
};

test('a tap that began before a placeholder covers the page counts, but a tap on the placeholder does not', async () => {
  const { host, element, close } = openOnScreen();
  const onTap = (url: string) => ({ type: 'post', url });
  const body = [
    { type: 'button', key: 'order', parameters: { text: 'Order', onTap: onTap('/order') } },
    { type: 'toggle', key: 'gift', parameters: { label: 'Gift', onChanged: onTap('/gift') } },
    { type: 'sizedBox', parameters: { height: 200 } },
    { type: 'button', key: 'leave', parameters: { text: 'Leave', onTap: onTap('/leave') } },
  ];
  await host.answer('action:load_page', { render: { body } });
  const find = (key: string) => element.querySelector(`[data-testid="${key}"]`) as Element;
  await expect.poll(() => find('leave')).not.toBe(null);
  const cover = () => flushSync(() => host.page.content.showPlaceholder({ body: [] }));
  cover();
  // This tap has no check of its own. If it did send `/leave`, the first comparison in the loop
  // would fail, since it expects `/order` alone.
  await tap(find('leave'));
  for (const key of ['order', 'gift']) {
    flushSync(() => host.page.content.removePlaceholder());
    await tap(find(key), cover);
    await expect.poll(() => host.sent().map(([url]) => url)).toEqual([`/${key}`]);
    await host.answer(`/${key}`, {});
  }
  close();
});

test('taps in a row press the button that was there at the first tap, and no button that has replaced it', () => {
  show('Less');
  expect([tapAt(1000), tapAt(1200)]).toEqual(['Less', 'Less']);
  show('Less');
  expect([tapAt(1400), tapAt(1600, () => show('Add'))]).toEqual(['Less', '']);
  // The pauses of 300 and 400 ms continue the row that began on the replaced button, so nothing is
  // pressed. The 600 ms before the tap at 2900 end it.
  expect([tapAt(1900), tapAt(2300)]).toEqual(['', '']);
  // By now, the shopper has seen the new button.
  expect(tapAt(2900)).toBe('Add');
  show('Allow', 'data-overlay');
  expect(tapAt(3500)).toBe('Allow');
  // These taps are only 200 ms apart, so no pause ends the row. What counts after a dialog is the
  // time since its button was pressed at 3500: 400 ms is too soon, 600 ms is enough.
  uncover('Add');
  // The shopper soon sees the page behind the dialog, so further taps press its button.
  expect([tapAt(3700), tapAt(3900), tapAt(4100)]).toEqual(['', '', 'Add']);
  // Keyboards and screen readers press a button without a finger.
  const add = document.querySelector('button') as HTMLElement;
  let presses = 0;
  add.addEventListener('click', () => presses++);
  add.click();
  expect(presses).toBe(1);
});

test('a button that moves away under the finger is pressed instead of the next one, until the finger scrolls', () => {
  show('Entry');
  document.body.insertAdjacentHTML('beforeend', '<button style="width: 100%; height: 40px">Delete</button>');
  const closeAbove = () => {
    // Moves Entry out at the top and brings Delete, which is just as high, under the finger.
    document.body.style.marginTop = '-40px';
  };
  expect([tapAt(5000, closeAbove), tapAt(5200)]).toEqual(['Entry', 'Entry']);
  // Browsers send this event when they take over a touch for scrolling. It ends the row, so the
  // tap at 5400 presses Delete though only 200 ms have passed.
  document.dispatchEvent(new PointerEvent('pointercancel'));
  expect(tapAt(5400)).toBe('Delete');
  // `show` replaces the content of the body but not its style, which would shift the buttons of
  // later tests.
  document.body.style.marginTop = '';
});

test('a tap that was meant for the cached first page presses no other button on the new one', () => {
  const listeners = new Listeners();
  let shown = { cachedCopy: {} } as Content;
  // The listeners are notified before the new button is drawn, while the cached one is still in
  // the document.
  const bring = (name: string) => {
    shown = {};
    listeners.notify();
    show(name);
  };
  const open = () => {
    shown = { cachedCopy: {} } as Content;
    show('Add cola', 'data-cached-copy inert');
    rememberCachedControls({
      current: () => shown,
      subscribe: (listener) => listeners.add(listener),
    });
  };
  open();
  expect(tapAt(6000, () => bring('Add wine'))).toBe('');
  open();
  bring('Add wine');
  expect(tapAt(7000)).toBe('');
  show('Add cola');
  expect(tapAt(8000)).toBe('Add cola');
  // The page is scrolled, so that a product lies below the bar.
  open();
  const page = document.querySelector('[data-cached-copy]');
  // The negative margin equals the height of the button above, so two cached controls share the
  // tapped point.
  page?.insertAdjacentHTML(
    'beforeend',
    '<main style="margin-top: -40px"><button style="height: 40px; width: 100%">Rice</button></main>',
  );
  bring('Add cola');
  expect(tapAt(9000)).toBe('Add cola');
  // A dialog stays open when the page below it is replaced.
  open();
  const button = '<button style="position: absolute; inset: 0 0 auto; height: 40px">Sign in</button>';
  const bringBelow = () => {
    bring('Add wine');
    document.body.insertAdjacentHTML('beforeend', `<div data-overlay>${button}</div>`);
  };
  bringBelow();
  expect(tapAt(10_000)).toBe('Sign in');
});

test('a tap just after a message has appeared or disappeared presses the button that was there before', async () => {
  // Waits until the new first page of the previous test is drawn.
  await new Promise(requestAnimationFrame);
  document.body.innerHTML = '<div></div>';
  const root = createRoot(document.body.firstElementChild as Element);
  const messages = new Messages({ navigation: new Navigation(), run() {} });
  flushSync(() =>
    root.render(
      <>
        {['Close', 'Order'].map((name) => (
          <button
            key={name}
            type="button"
            style={{ position: 'fixed', top: name === 'Order' ? 'var(--headroom, 0)' : 0, width: '100%', height: 99 }}
          >
            {name}
          </button>
        ))}
        <Notices messages={messages} overPanel />
      </>,
    ),
  );
  // Later than any tap of the earlier tests, the last of which is at 10,000.
  const start = performance.now() + 10_000;
  const clock = vi.spyOn(performance, 'now');
  // The clock stands still until the next call, and the taps carry times on the same scale.
  // `flushSync` has React draw the change before a tap follows.
  const at = (time: number, run: () => void) => {
    clock.mockReturnValue(start + time);
    flushSync(run);
  };
  const pressed = (...times: readonly number[]) => times.map((time) => tapAt(start + time));
  const message = 'It is sold out';
  at(0, () => messages.showOrPostpone({ type: 'banner', message }));
  expect(pressed(100, 1000)).toEqual(['Order', message]);
  at(2000, () => messages.showOrPostpone({ type: 'banner', message }));
  at(4000, () => messages.removeAllNotices());
  // Close lies beneath Order at the top and is uncovered while `--headroom` pushes Order down. A
  // tap 100 ms after the message has gone still goes to Close, and one after 1000 ms to Order,
  // which is back in its place.
  expect(pressed(4100, 5000)).toEqual(['Close', 'Order']);
  clock.mockRestore();
  root.unmount();
});
