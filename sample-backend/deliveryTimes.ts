import { currentShopTime } from './clock';

/** For whoever wants the order today, and the shop is open. */
export const asSoonAsPossible = 'As soon as possible';
const times = ['10:00 – 10:30', '13:00 – 13:30', '18:00 – 18:30', '20:00 – 20:30'];

/** Couriers ring at doors from 8:00 to 23:00, as the terms of delivery say, and the last one has a way to go. */
const [openingTime, closingTime] = ['08:00', '22:30'];

export function isShopOpen(): boolean {
  return currentTimeOfDay() >= openingTime && currentTimeOfDay() < closingTime;
}

/** So many milliseconds until the shop opens or closes. */
export function msUntilOpeningOrClosing(): number {
  const [day, time] = isShopOpen() ? [0, closingTime] : [currentTimeOfDay() < openingTime ? 0 : 1, openingTime];
  return Date.parse(`${dateInDays(day)}T${time}`) - currentShopTime().getTime();
}

/** What can be chosen for a day: of today only what is still to come. */
export function availableDeliveryTimes(date: string): readonly string[] {
  if (date !== dateInDays(0)) return times;
  return [
    ...(isShopOpen() ? [asSoonAsPossible] : []),
    ...times.filter((time) => time.slice(0, 5) > currentTimeOfDay()),
  ];
}

/** The days for which the shop takes orders, "2026-12-31" and so on: the next two weeks, with today as long as it can. */
export function availableDeliveryDays(): readonly string[] {
  return Array.from({ length: 14 }, (_, ahead) => dateInDays(ahead)).filter(
    (day) => availableDeliveryTimes(day).length > 0,
  );
}

/** For whoever reads "Today" it is the day on which they press, also when the page has stood open overnight. */
export function formatTodayOrTimestamp(date: string): string {
  return date === dateInDays(0) ? 'today' : dateToTimestamp(date);
}

/** Whatever a page's state may have as its day: what its calendar offers, and what the page began with. */
export function selectableDayValues(): readonly string[] {
  return ['today', ...availableDeliveryDays().map(dateToTimestamp)];
}

/** A day as the calendar tells it. */
export function dateToTimestamp(date: string): string {
  return `${date}T00:00:00.000Z`;
}

export function parseTodayOrTimestamp(value: string): string {
  return value === 'today' ? dateInDays(0) : value.slice(0, 10);
}

/** Days have the digits that prices and times have, in every language. */
export const numberingSystem = 'latn';

/** "Today", or "Saturday, January 2" in the shopper's language. */
export function formatDayOrToday(date: string, language: string): string {
  if (date === dateInDays(0)) return 'Today';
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

function dateInDays(days: number): string {
  const today = currentShopTime();
  return new Date(Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + days)).toISOString().slice(0, 10);
}

/** "18:04" */
function currentTimeOfDay(): string {
  return currentShopTime().toTimeString().slice(0, 5);
}
