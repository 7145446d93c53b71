import { type DaysSince1970, toUtcDate } from './day';

/** The formats for days. The browser translates them into each language. */
const dayStyles = {
  /** "December 2026" */
  month: { year: 'numeric', month: 'long' },
  /** "Thu" */
  weekday: { weekday: 'short' },
  /** "T" */
  initial: { weekday: 'narrow' },
  /** "12/31/2026" */
  short: { year: 'numeric', month: 'numeric', day: 'numeric' },
  /** "Dec 31, 2026" */
  medium: { year: 'numeric', month: 'short', day: 'numeric' },
  /** "Thursday, December 31, 2026" */
  full: { year: 'numeric', month: 'long', day: 'numeric', weekday: 'long' },
} as const satisfies Record<string, Intl.DateTimeFormatOptions>;

const formats = new Map<string, Intl.DateTimeFormat>();

/** Formats the day in the given style and language. The first letter is always a capital. */
export function formatDayAsCapitalizedTitle(
  day: DaysSince1970,
  style: keyof typeof dayStyles,
  language: string,
): string {
  const key = `${style} ${language}`;
  const format = formats.get(key) ?? new Intl.DateTimeFormat(language, { ...dayStyles[style], timeZone: 'UTC' });
  formats.set(key, format);
  const text = format.format(toUtcDate(day));
  // In Spanish, the browser writes "marzo de 2024". As a title, this becomes "Marzo 2024".
  const title = style === 'month' ? text.replace(/ del? /, ' ') : text;
  return title.charAt(0).toLocaleUpperCase(language) + title.slice(1);
}
