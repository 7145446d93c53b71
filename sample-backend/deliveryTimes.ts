import { now } from './clock';

/** For whoever wants the order today, and the shop is open. */
export const soon = 'As soon as possible';
const times = ['10:00 – 10:30', '13:00 – 13:30', '18:00 – 18:30', '20:00 – 20:30'];

/** Couriers ring at doors from 8:00 to 23:00, as the terms of delivery say, and the last one has a way to go. */
const [opening, closing] = ['08:00', '22:30'];

export function isOpen(): boolean {
  return timeNow() >= opening && timeNow() < closing;
}

/** So many milliseconds until the shop opens or closes. */
export function untilOpenOrClosed(): number {
  const [day, time] = isOpen() ? [0, closing] : [timeNow() < opening ? 0 : 1, opening];
  return Date.parse(`${dayAhead(day)}T${time}`) - now().getTime();
}

/** What can be chosen for a day: of today only what is still to come. */
export function deliveryTimes(day: string): readonly string[] {
  if (day !== dayAhead(0)) return times;
  return [...(isOpen() ? [soon] : []), ...times.filter((time) => time.slice(0, 5) > timeNow())];
}

/** The days for which the shop takes orders, "2026-12-31" and so on: the next two weeks, with today as long as it can. */
export function deliveryDays(): readonly string[] {
  return Array.from({ length: 14 }, (_, ahead) => dayAhead(ahead)).filter((day) => deliveryTimes(day).length > 0);
}

/** For whoever reads "Today" it is the day on which they press, also when the page has stood open overnight. */
export function writeDay(date: string): string {
  return date === dayAhead(0) ? 'today' : tappedDay(date);
}

/** Whatever a page's state may have as its day: what its calendar offers, and what the page began with. */
export function writtenDays(): readonly string[] {
  return ['today', ...deliveryDays().map(tappedDay)];
}

/** A day as the calendar tells it. */
export function tappedDay(date: string): string {
  return `${date}T00:00:00.000Z`;
}

export function readDay(written: string): string {
  return written === 'today' ? dayAhead(0) : written.slice(0, 10);
}

/** Days have the digits that prices and times have, in every language. */
export const numberingSystem = 'latn';

/** "Today", or "Saturday, January 2" in the shopper's language. */
export function dayLine(date: string, language: string): string {
  if (date === dayAhead(0)) return 'Today';
  const day = new Date(date).toLocaleDateString(language, {
    weekday: 'long',
    month: 'long',
    day: 'numeric',
    timeZone: 'UTC',
    numberingSystem,
  });
  // It begins a line, also where days are written small.
  return day.charAt(0).toUpperCase() + day.slice(1);
}

function dayAhead(days: number): string {
  const today = now();
  return new Date(Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + days)).toISOString().slice(0, 10);
}

/** "18:04" */
function timeNow(): string {
  return now().toTimeString().slice(0, 5);
}
