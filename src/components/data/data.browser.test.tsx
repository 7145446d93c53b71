/*
 * Draws tables, trackers and badges in a real browser and checks their measured sizes, texts,
 * reported problems and actions. Tests build their nodes as plain objects and pass them to
 * `drawNodes`; those about tables go through `drawTable`. The result is kept in `drawn`, which is
 * cleared away after each test.
 */
import { afterEach, expect, test } from 'vitest';
import { type Drawn, drawNodes } from '../testing';

/**
 * Holds one drawing at a time. A test that draws twice would leave its first drawing on the page.
 */
let drawn: Drawn;
afterEach(() => drawn.remove());

const cell = (label: string, parameters = {}) => ({ type: 'tableCell', parameters: { label, ...parameters } });

/**
 * Returns the rows present right after drawing. `widths` are numbers measured at that moment in
 * the first row, whereas `rows` holds live elements that can be measured again later.
 */
function drawTable(parameters: object, width = 300) {
  drawn = drawNodes([{ type: 'table', key: 'table', parameters }], { width });
  const rows = [...drawn.element.querySelectorAll('tr')].map((row) => [...row.children] as HTMLElement[]);
  return { rows, widths: rows[0]?.map(({ offsetWidth }) => offsetWidth) };
}

test('the columns of a table have the widths from "columnWidths", and the others share the rest', () => {
  // Of 300 pixels, column 0 takes 90 and column 1 takes 0.2 × 300 = 60. The remaining 150 are
  // split between columns 2 and 3, 75 each: "fixedColumn" with a small "f" doesn't count as a
  // width, and isn't reported either.
  const columnWidths = { 0: 'FixedColumn:90', 1: 'FractionColumn:0.2', 3: 'fixedColumn:10' };
  const { widths } = drawTable({ columnWidths, children: [['a', 'b', 'c', 'd'].map((label) => cell(label))] });
  expect(widths).toEqual([90, 60, 75, 75]);
  expect(drawn.problems).toEqual([]);
});

test.each([
  ['rows of different lengths', {}, 'The rows have 1 to 3 cells. Give all rows the same number.'],
  ['an invalid column width', { 1: 'FixedColumn:' }, 'The width of column 1 is invalid.'],
])('a table with %s is drawn, and the error is reported once', (_, columnWidths, message) => {
  // Both cases draw rows of 3 and 1 cells, yet the second expects only the message about the
  // width. The columns fall back to equal shares, 300 / 3 = 100.
  const { rows, widths } = drawTable({ columnWidths, children: [[cell('a'), cell('b'), cell('c')], [cell('d')]] });
  expect(widths).toEqual([100, 100, 100]);
  expect(rows[1]?.[0]?.offsetTop).toBe(rows[0]?.[0]?.offsetHeight);
  expect(drawn.problems.map(({ error }) => (error as Error).message)).toEqual([message]);
});

test('a table that is too wide scrolls sideways and breaks no words', () => {
  const days = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday'];
  const { rows } = drawTable({ children: [days.map((day) => cell(day))] }, 200);
  const scroller = drawn.find('table');
  expect([scroller.offsetWidth, scroller.scrollWidth > 250]).toEqual([200, true]);
  // A set keeps equal heights once, so a single 60 means that no cell grew by wrapping its text.
  expect(new Set(rows[0]?.map(({ offsetHeight }) => offsetHeight))).toEqual(new Set([60]));
});

test('a long table shows its first rows at once, and its last row can still make a column wider', async () => {
  // Only row 499, the last, has the long amount, so the column can't get its final width before
  // that row is drawn.
  const children = Array.from({ length: 500 }, (_, row) => [cell(`${row}`), cell(row < 499 ? '1 €' : '1,000,000 €')]);
  const { rows, widths } = drawTable({ columnWidths: { 1: 'IntrinsicColumn' }, children });
  expect(rows.length).toBeLessThan(100);
  // The cell measured after this wait is the one found at first. The test therefore also needs the
  // early rows to stay in the page while the others are added.
  await expect.poll(() => drawn.element.querySelectorAll('tr').length).toBe(500);
  expect(rows[0]?.[1]?.offsetWidth).toBeGreaterThan(widths?.[1] ?? 0);
});

test('a style override changes one size of a table cell and keeps the others', () => {
  // The first cell makes its whole row 90 high, so its neighbour, which overrides only `minWidth`,
  // measures 89 as well. The second row keeps the normal 60 and measures 59.
  const highCell = cell('a', { styleOverrides: { height: 90 } });
  const { rows } = drawTable({ children: [[highCell, cell('b', { styleOverrides: { minWidth: 50 } })], [cell('c')]] });
  const contents = rows.map((row) =>
    row.map((cellElement) => cellElement.firstElementChild?.firstElementChild?.clientHeight),
  );
  // The missing pixel is the line below the content.
  expect(contents).toEqual([[89, 89], [59]]);
});

test('a tracker numbers its steps by their position, even if two are equal or a step has another "index"', () => {
  const packed = { title: 'Packed', subtitle: '' };
  const steps = [packed, 'not a step', packed, { type: 'step', parameters: { ...packed, index: 7 } }];
  // The first tracker gets three entries, of which the string is skipped without using up a
  // number: the second "Packed" is 2, not 3. The other tracker gets the last entry alone, which
  // shows 1 despite its `index` of 7.
  const nodes = [steps.slice(0, 3), steps.slice(3)].map((some, at) => ({
    type: 'tracker',
    key: `t${at}`,
    parameters: { steps: some, orientation: 'horizontal' },
  }));
  drawn = drawNodes(nodes);
  expect(drawn.find('t0').textContent).toBe('1Packed2Packed');
  expect(drawn.find('t1').textContent).toBe('1Packed');
});

test.each([
  ['interactive', 'dafaultStatus', 1],
  ['static', 'dafaultStatus', 1],
  ['interactive', 'disabled', 0],
])('a tap on an %s badge of the status "%s" runs its action %i times', (badgeType, status, times) => {
  const parameters = { text: 'Offers', badgeType, status, onPressed: { url: '/offers' } };
  drawn = drawNodes([{ type: 'badgeCategory', key: 'offers', parameters }]);
  // The button exists in the disabled case, too, because the badge still has an action. The test
  // would otherwise fail here instead of counting 0 runs.
  drawn.find('offers_action').click();
  expect(drawn.runs).toHaveLength(times);
});
