import { currentOrSimulatedTime } from './clock';

/** The delivery time for orders that are delivered immediately. It is only available today, while the shop is open. */
export const asSoonAsPossible = 'As soon as possible';
const times = ['10:00 – 10:30', '13:00 – 13:30', '18:00 – 18:30', '20:00 – 20:30'];

/**
 * When the shop accepts orders for immediate delivery. Couriers deliver until 23:00 and need almost half an hour, so the
 * last order is accepted at 22:30. If you change these times, also change the text "Opens at 8:00" and the terms of
 * delivery.
 */
const [openingTime, closingTime] = ['08:00', '22:30'];

export function isShopOpen(): boolean {
  return currentTimeOfDay() >= openingTime && currentTimeOfDay() < closingTime;
}

/** Milliseconds until the shop opens or closes. */
export function msUntilOpeningOrClosing(): number {
  const isAfterClosing = currentTimeOfDay() >= closingTime;
  const day = dateInDays(isAfterClosing ? 1 : 0);
  const time = isShopOpen() ? closingTime : openingTime;
  return Date.parse(`${day}T${time}`) - currentOrSimulatedTime().getTime();
}

/** The available delivery times of a day. For today, times in the past are left out. */
export function availableDeliveryTimes(date: string): readonly string[] {
  if (date !== dateInDays(0)) return times;
  return [
    ...(isShopOpen() ? [asSoonAsPossible] : []),
    ...times.filter((time) => time.slice(0, 5) > currentTimeOfDay()),
  ];
}

/**
 * The days in the next two weeks on which the shop delivers, in the format "2026-12-31". Today is included only if a
 * delivery time is left.
 */
export function availableDeliveryDays(): readonly string[] {
  return Array.from({ length: 14 }, (_, ahead) => dateInDays(ahead)).filter(
    (day) => availableDeliveryTimes(day).length > 0,
  );
}

/**
 * Returns the value that represents a delivery day in the page's state. For the current day, this is "today" instead of
 * a date. If the page stays open past midnight, "today" then means the new day.
 */
export function toTimestampOrTodayKeyword(date: string): string {
  return date === dateInDays(0) ? 'today' : isoDateToUtcMidnight(date);
}

/**
 * The labels of all values that the delivery day can have in the page's state. The current day may be listed twice,
 * because the state can contain it as "today" or as a timestamp.
 */
export function deliveryDayLabelsByStateValue(language: string): ReadonlyMap<string, string> {
  const labels = availableDeliveryDays().map(
    (date) => [isoDateToUtcMidnight(date), formatDayOrEnglishToday(date, language)] as const,
  );
  return new Map([['today', 'Today'], ...labels]);
}

/** Converts "2026-12-31" to "2026-12-31T00:00:00.000Z", the format in which the calendar sends a day. */
export function isoDateToUtcMidnight(date: string): string {
  return `${date}T00:00:00.000Z`;
}

/** Returns the date, such as "2026-12-31", for a value that `toTimestampOrTodayKeyword` has created. */
export function deliveryDayToIsoDate(todayOrTimestamp: string): string {
  return todayOrTimestamp === 'today' ? dateInDays(0) : todayOrTimestamp.slice(0, 10);
}

/** Dates use the digits 0 to 9 in every language, like the shop's prices and times. */
export const numberingSystem = 'latn';

/** Returns "Today", or the date in the shopper's language: "Saturday, January 2". */
export function formatDayOrEnglishToday(date: string, language: string): string {
  if (date === dateInDays(0)) return 'Today';
  const day = new Date(date).toLocaleDateString(language, {
    weekday: 'long',
    month: 'long',
    day: 'numeric',
    timeZone: 'UTC',
    numberingSystem,
  });
  // Some languages write weekdays in lower case, but this text starts a line.
  return day.charAt(0).toUpperCase() + day.slice(1);
}

function dateInDays(days: number): string {
  const today = currentOrSimulatedTime();
  return new Date(Date.UTC(today.getFullYear(), today.getMonth(), today.getDate() + days)).toISOString().slice(0, 10);
}

/** The current time in the format "18:04". */
function currentTimeOfDay(): string {
  return currentOrSimulatedTime().toTimeString().slice(0, 5);
}
