/*
 * Draws calendars, date trays and rows of days in a real browser and uses them by tap and
 * keyboard. Each test draws nodes from plain data, finds elements by the end of their test id, and
 * then checks the page, the actions recorded in `drawn.runs` or the reported problems. Some
 * changes show only after a while, such as a scroll to another month, so those checks poll instead
 * of reading once.
 */
import { flushSync } from 'react-dom';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { formatProblem } from '../../engine/nodes/nodeScope';
import { type Drawn, drawNodes } from '../testing';

/**
 * Each test must assign this, because the cleanup after the test removes whatever it holds.
 */
let drawn: Drawn;
afterEach(() => {
  vi.useRealTimers();
  drawn.remove();
});

/**
 * 4 January 2027 is a Monday, so the Sunday before it is just out of bounds. The three months
 * leave room for two steps forward.
 */
const limits = { firstDay: '2027-01-04', lastDay: '2027-03-31' };
const onDaySelected = { type: 'internal', url: '/day' };
const onRangeSelected = { type: 'internal', url: '/range' };

/**
 * The given parameters come last, so they replace the defaults, and `firstDay: undefined` takes a
 * limit away. The nodes are returned so that a test can redraw the same calendar with the same
 * key.
 */
function drawCalendar(parameters: object = {}) {
  const nodes = [
    { type: 'calendar', key: 'c', parameters: { ...limits, onDaySelected, onRangeSelected, ...parameters } },
  ];
  drawn = drawNodes(nodes);
  return nodes;
}

/** Finds an element in the visible month of a calendar, also if the calendar is in a tray. */
const find = (selector: string) => document.querySelector<HTMLElement>(`:not([inert]) > tbody ${selector}`);
/**
 * Takes a day as month/day/year: "1/12/2027" finds the test id that ends in "cell_1_12_2027". The
 * "cell_" in front keeps 1/12 from matching 11/12.
 */
const day = (cell: string) => find(`[data-testid$="cell_${cell.replaceAll('/', '_')}"]`);
/**
 * Unlike `find`, this isn't limited to the visible month. It returns the first match in the
 * document.
 */
const part = (name: string) => document.querySelector<HTMLElement>(`[data-testid$="${name}"]`);
/** Clicks an element and draws the result at once. */
const press = (element: HTMLElement | null) => flushSync(() => element?.click());
const title = () => part('header_title')?.textContent;
const sentValues = () => drawn.runs.map(({ event }) => event.values);

test('a tap selects a day and runs the action; a day outside the limits or a second tap on the same day does not', () => {
  drawCalendar();
  // 3 January is before `firstDay`, and the second tap on 12 January changes nothing, so one run
  // remains.
  for (const cell of ['1/3/2027', '1/12/2027', '1/12/2027']) press(day(cell));
  expect(sentValues()).toEqual([{ selectedDay: '2027-01-12T00:00:00.000Z' }]);
  expect(drawn.runs[0]?.event.input).toBe('2027-01-12T00:00:00.000Z');
  expect(find('[aria-selected="true"]')?.textContent).toBe('12');
});

test('two taps select a range, also if the second day is before the first', () => {
  drawCalendar({ rangeEnabled: true });
  for (const cell of ['1/20/2027', '1/12/2027']) press(day(cell));
  // The names tell the roles in the finished range. The first tap on 20 January sends it as the
  // start, and the earlier second tap turns it into the end.
  const [end, start] = ['2027-01-20T00:00:00.000Z', '2027-01-12T00:00:00.000Z'];
  expect(sentValues()).toEqual([
    { startRange: end, endRange: null },
    { startRange: start, endRange: end },
  ]);
  // A range is sent as JSON text with both ends, whereas a single day is sent as the bare date
  // text.
  expect(JSON.parse(drawn.runs[1]?.event.input ?? '')).toEqual({ startRange: start, endRange: end });
  // Both ends count: from 12 to 20 January is 9 days.
  expect(drawn.element.querySelectorAll('table:not([inert]) [aria-selected="true"]')).toHaveLength(9);
});

// 31 January 2027 is a Sunday, so End goes to Saturday, 6 February. PageDown stops at 28 February
// because that month is shorter. The last two rows end at the limits: 31 March is the last day,
// and PageUp can't go back to 31 December.
test.each([
  ['{ArrowRight}', '2/1/2027', 'February 2027'],
  ['{ArrowUp}', '1/24/2027', 'January 2027'],
  ['{End}', '2/6/2027', 'February 2027'],
  ['{PageDown}', '2/28/2027', 'February 2027'],
  ['{Shift>}{PageDown}{/Shift}', '3/31/2027', 'March 2027'],
  ['{PageUp}', '1/4/2027', 'January 2027'],
])('on 31 January, the key %s moves the focus to %s', async (key, cell, month) => {
  drawCalendar();
  day('1/31/2027')?.focus();
  await userEvent.keyboard(key);
  expect([document.activeElement, title()]).toEqual([day(cell), month]);
  // Just one day can be reached with the Tab key, so the previous day must lose its tab stop when
  // the focus moves.
  expect(drawn.element.querySelectorAll('table:not([inert]) [tabindex="0"]')).toHaveLength(1);
  await userEvent.keyboard('{Enter}');
  expect(sentValues()).toHaveLength(1);
});

test('each of several quick taps on the arrow shows the next month, up to the last one', async () => {
  drawCalendar();
  // The second press comes without waiting for the first scroll to end. It must count from
  // February, not from the month still in view.
  press(part('next_month_button'));
  press(part('next_month_button'));
  await expect.poll(title).toBe('March 2027');
  expect(part('next_month_button')).toHaveProperty('disabled', true);
});

test('a scaled calendar with low rows scrolls to the right month, and its last week can be tapped', async () => {
  const calendar = { type: 'calendar', parameters: { ...limits, styleOverrides: { rowHeight: 28 } } };
  // At a scale of 0.4, a row height of 28 becomes 11.2 on the screen, so a scroll position that
  // ignores the scale would miss the month.
  drawn = drawNodes([{ type: 'transformScale', parameters: { scale: 0.4, child: calendar } }]);
  // Asks the browser which element lies at the centre of the cell. A cell that is covered, clipped
  // or scrolled away gives another element, and a missing cell counts as out of reach.
  const isInReach = (cell: HTMLElement | null) => {
    const { x, y, width, height } = cell?.getBoundingClientRect() ?? new DOMRect();
    return cell !== null && document.elementFromPoint(x + width / 2, y + height / 2) === cell;
  };
  // January 2027 begins on a Friday, so the 31st is alone in the sixth row, the one most easily
  // cut off.
  expect(isInReach(day('1/31/2027'))).toBe(true);
  press(part('next_month_button'));
  await expect.poll(() => [title(), isInReach(day('2/1/2027'))]).toEqual(['February 2027', true]);
});

test('a narrow calendar cuts off neither words nor days at a large font size', async () => {
  document.documentElement.style.fontSize = '200%';
  const calendar = { type: 'calendar', key: 'c', parameters: limits };
  drawn = drawNodes([{ type: 'container', parameters: { width: 150, child: calendar } }]);
  const texts = [part('header_title'), ...drawn.element.querySelectorAll('[data-testid$=dayOfWeek], [data-day]')];
  // Returns the texts that are wider than their box or marked as cut. A missing header counts as a
  // failure too.
  const tooLong = () =>
    texts.filter(
      (text) => !text || text.scrollWidth > text.clientWidth || text.matches('[data-cut], :has([data-cut])'),
    );
  await expect.poll(() => tooLong().map((text) => text?.textContent)).toEqual([]);
  document.documentElement.style.fontSize = '';
});

test('a calendar that stays open overnight marks the new day as today', async () => {
  // The clock starts one minute before midnight in local time. Only these three functions are
  // faked; other timers stay real.
  vi.useFakeTimers({ now: new Date(2027, 0, 12, 23, 59), toFake: ['Date', 'setTimeout', 'clearTimeout'] });
  drawCalendar({ firstDay: undefined });
  const today = () => find('[aria-current]')?.textContent;
  expect(today()).toBe('12');
  vi.advanceTimersByTime(60_000);
  await expect.poll(today).toBe('13');
  // Without `firstDay`, the first day that can be selected moves along with today, so yesterday is
  // disabled now.
  expect(day('1/12/2027')).toHaveProperty('disabled', true);
  // Timers don't run while a phone sleeps.
  vi.setSystemTime(new Date(2027, 0, 14, 8));
  // Setting the clock runs no timers, so this event is what makes the calendar look at the date
  // again.
  document.dispatchEvent(new Event('visibilitychange'));
  await expect.poll(today).toBe('14');
});

// The first event is already on 13 January in UTC, but it belongs to the 12th because its offset
// is ignored.
test('screen readers read a day with its events; an event without a valid date or variant is left out and reported', () => {
  const event = (title: string, variant: string, date?: string) => ({ title, variant, date });
  drawCalendar({
    eventList: [
      event('Fresh fish', 'state2', '2027-01-12T23:00:00-05:00'),
      event('Free delivery', 'state1', '2027-01-12'),
      event('Lost', 'state1', 'soon'),
      event('Odd', 'state9', '2027-01-13'),
      event('Without a day', 'state1'),
    ],
  });
  expect(day('1/12/2027')?.ariaLabel).toBe('Tuesday, January 12, 2027, Fresh fish, Free delivery');
  expect(day('1/13/2027')?.ariaLabel).toBe('Wednesday, January 13, 2027');
  // Events count from 0. "Lost" has a date text, so it is reported last, when that text can't be
  // read as a day.
  expect(drawn.problems.map(formatProblem)).toEqual([
    'calendar "c", eventList.3.variant: Required keys are missing: variant.',
    'calendar "c", eventList.4: Required keys are missing: date.',
    'calendar "c": The event 2 has no date.',
  ]);
});

test('a calendar whose "lastDay" is before its "firstDay" can be used, and the error is reported once', () => {
  drawCalendar({ firstDay: '2027-03-31', lastDay: '2027-01-04' });
  press(day('1/12/2027'));
  expect(sentValues()).toHaveLength(1);
  expect(drawn.problems.map(({ error }) => (error as Error).message)).toEqual(['"lastDay" is before "firstDay".']);
});

// The weekday is the first column, which is Sunday in every row, also for German. "no language" is
// not a valid language tag, and English is used instead.
test.each([
  ['es-CO', 'Enero 2027', 'Dom'],
  ['de', 'Januar 2027', 'So'],
  ['ar', 'يناير 2027', 'ح'],
  ['ja', '2027年1月', '日'],
  ['no language', 'January 2027', 'Sun'],
])('months and weekdays in "%s" are called %s and %s', (locale, month, weekday) => {
  drawCalendar({ locale });
  expect([title(), part('dayOfWeek')?.textContent]).toEqual([month, weekday]);
});

test('the selected day stays when the calendar is removed and comes back, and when its events change', () => {
  const nodes = drawCalendar();
  press(day('2/1/2027'));
  // The redraw without nodes removes the calendar. The one that comes back has the same key and
  // must open at February, not at the first month.
  drawn.redraw([]);
  drawn.redraw(nodes);
  const eventList = [{ title: 'Free delivery', variant: 'state1', date: '2027-02-03' }];
  drawn.redraw([{ ...nodes[0], parameters: { ...nodes[0]?.parameters, eventList } }]);
  expect(title()).toBe('February 2027');
  expect(find('[aria-selected="true"]')?.textContent).toBe('1');
  expect(day('2/3/2027')?.ariaLabel).toContain('Free delivery');
});

test('a selected day outside the new limits is not sent any more', () => {
  const [calendar] = drawCalendar();
  press(day('1/5/2027'));
  expect(drawn.inputValues.getActionValueOrElseInputValue('selectedDay')).toBe('2027-01-05T00:00:00.000Z');
  // The selected 5 January is now one day too early. It must disappear from the calendar and also
  // from the values that actions read.
  drawn.redraw([{ ...calendar, parameters: { ...calendar?.parameters, firstDay: '2027-01-06' } }]);
  expect([find('[aria-selected="true"]'), drawn.inputValues.getActionValueOrElseInputValue('selectedDay')]).toEqual([
    null,
    undefined,
  ]);
});

test('the arrows in a date tray start from the selected day, also when the tray opens again', async () => {
  const child = { type: 'text', parameters: { text: 'When?' } };
  drawn = drawNodes([{ type: 'trayDatePicker', key: 'when', parameters: { ...limits, child, onDaySelected } }]);
  const open = async () => {
    drawn.find('when').click();
    await expect.poll(() => part('when_calendar')).not.toBeNull();
  };
  await open();
  // Nothing is selected yet, so there is no day to step from.
  expect(part('next_date_button')).toHaveProperty('disabled', true);
  press(day('1/31/2027'));
  press(part('next_date_button'));
  await expect.poll(title).toBe('February 2027');
  press(part('close_button'));
  await expect.poll(() => part('when_calendar')).toBeNull();
  await open();
  expect(title()).toBe('February 2027');
  press(part('previous_date_button'));
  expect(part('date_input_single_date')?.textContent).toBe('Jan 31, 2027');
  // Closing and opening the tray sends nothing: the three values come from the tap and the two
  // arrows.
  expect(sentValues()).toEqual(['01-31', '02-01', '01-31'].map((date) => ({ date: `2027-${date}T00:00:00.000Z` })));
});

test('a "weekDaySelectionBar" of an older document shows its days, and a tap on a day runs the action', () => {
  const dates = [
    { type: 'weekDayItem', key: 'mo', parameters: { weekDayShort: 'Mo', day: 4, onTap: { url: '/4' } } },
    { type: 'weekDayItem', key: 'tu', parameters: { weekDayShort: 'Tu', day: 5, hasItems: true } },
  ];
  // The older `dates` must win over the empty `children`, or the row would be empty.
  drawn = drawNodes([{ type: 'weekDaySelectionBar', parameters: { dates, selectedIndex: 0, children: [] } }]);
  drawn.find('mo').click();
  drawn.find('tu').click();
  expect(drawn.element.textContent).toBe('Mo4Tu5');
  // The second day has no `onTap`, so its tap adds no run. It has `hasItems`, which stands for the
  // highlight in older documents.
  expect(drawn.runs).toHaveLength(1);
  const [normal, highlighted] = ['mo', 'tu'].map((key) => getComputedStyle(drawn.find(key)).backgroundColor);
  expect(normal).not.toBe(highlighted);
});
