/*
 * Checks reading, formatting and moving days, above all where time zones, short months and leap
 * years could shift a date.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { addMonths, parseDay, sundayOnOrBefore, today, toIsoUtcMidnight } from './day';

const zone = process.env.TZ;
afterEach(() => {
  vi.useRealTimers();
  process.env.TZ = zone;
});

/**
 * Turns a day number back into a date text, so that a failing test shows dates. Undefined stays
 * undefined for texts that can't be read.
 */
const formatDate = (day: number | undefined) => (day === undefined ? undefined : toIsoUtcMidnight(day).slice(0, 10));

test.each([
  ['2026-12-31', '2026-12-31'],
  ['2026-12-31T23:30:00-05:00', '2026-12-31'],
  ['2026-12-31 00:15', '2026-12-31'],
  ['20261231', '2026-12-31'],
  ['2024-02-29', '2024-02-29'],
  ['2023-02-29', undefined],
  ['2026-13-01', undefined],
  ['31.12.2026', undefined],
  ['soon', undefined],
  ['', undefined],
])('reads "%s" as the day %s, whatever the time and the offset', (text, day) => {
  expect(formatDate(parseDay(text))).toBe(day);
});

// The same moment is 00:30 on 2 January at UTC+14 and 23:30 on 31 December at UTC-11.
test.each([
  ['Pacific/Kiritimati', '2027-01-02'],
  ['America/Bogota', '2027-01-01'],
  ['Pacific/Niue', '2026-12-31'],
])('at 10:30 UTC on 1 January, today in %s is %s', (place, day) => {
  process.env.TZ = place;
  vi.setSystemTime('2027-01-01T10:30:00Z');
  expect(formatDate(today())).toBe(day);
});

// 1 February plus 31 days is past 1 March, so the smaller value wins, and one day less is 28
// February.
test.each([
  ['2027-01-31', 1, '2027-02-28'],
  ['2028-03-31', -1, '2028-02-29'],
  ['2026-12-15', 1, '2027-01-15'],
  ['2024-02-29', 12, '2025-02-28'],
])('%s plus %i months is %s', (day, count, later) => {
  expect(formatDate(addMonths(parseDay(day) ?? 0, count))).toBe(later);
});

// A Sunday is its own start of the week, and days before 1970 are negative numbers.
test('a week begins on Sunday, also before 1970', () => {
  expect(
    ['2027-01-02', '2027-01-03', '1965-07-10'].map((day) => formatDate(sundayOnOrBefore(parseDay(day) ?? 0))),
  ).toEqual(['2026-12-27', '2027-01-03', '1965-07-04']);
});
