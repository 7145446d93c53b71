import { appInfo } from '../appInfo';
import { randomUuid } from '../randomUuid';
import { saveToDownloads } from './saveToDownloads';

interface CalendarEvent {
  readonly title: string;
  /** The start, such as "2027-01-04T18:00". A time without a time zone is the shopper's local time. */
  readonly start: string;
  readonly end: string;
  readonly allDay: boolean;
  readonly description?: string | undefined;
  readonly location?: string | undefined;
}

/** Downloads the event as an `.ics` file, which the phone can open in its calendar app. */
export function downloadCalendarFile(event: CalendarEvent): void {
  saveToDownloads(new Blob([createCalendarFile(event, new Date())], { type: 'text/calendar' }), 'event.ics');
}

/** Creates a file in the iCalendar format. */
export function createCalendarFile(event: CalendarEvent, now: Date): string {
  const { title, start, end, allDay, description, location } = event;
  const [from, to] = [parseEventTime(start), parseEventTime(end)];
  if (to.at < from.at) throw new Error('The event ends before it starts.');
  const times = allDay
    ? [`DTSTART;VALUE=DATE:${from.day}`, `DTEND;VALUE=DATE:${nextDay(to.day)}`]
    : [`DTSTART:${from.time}`, `DTEND:${to.time}`];
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    `PRODID:-//${appInfo.name}//EN`,
    'BEGIN:VEVENT',
    `UID:${randomUuid()}`,
    `DTSTAMP:${toCalendarTime(now.toISOString())}`,
    ...times,
    `SUMMARY:${escapeText(title)}`,
    ...(description ? [`DESCRIPTION:${escapeText(description)}`] : []),
    ...(location ? [`LOCATION:${escapeText(location)}`] : []),
    'END:VEVENT',
    'END:VCALENDAR',
  ];
  return `${lines.map(wrapLine).join('\r\n')}\r\n`;
}

/** A date, such as "2027-01-04", with or without a time, such as "T18:00" or " 18:00:00.000+01:00". */
const eventTimePattern = /^(?<day>\d{4}-\d\d-\d\d)([T ](?<time>\d\d:\d\d)(:\d\d(\.\d+)?)?(?<zone>Z|[+-]\d\d:?\d\d)?)?$/;

interface EventTime {
  /** Milliseconds since 1970, for comparisons. */
  readonly at: number;
  /** In the iCalendar format, such as "20270104". */
  readonly day: string;
  /**
   * In the iCalendar format, such as "20270104T180000Z". Without the "Z" at the end, it is local time, wherever the
   * shopper is.
   */
  readonly time: string;
}

/** Parses the time of an event. If the text names no time zone, the result has none either. */
function parseEventTime(text: string): EventTime {
  const { day = '', time = '00:00', zone } = eventTimePattern.exec(text.trim())?.groups ?? {};
  const at = Date.parse(`${day}T${time}:00${zone ?? 'Z'}`);
  // Chrome accepts "2027-02-31", and reads it as a day in March. So the parsed date is compared with the text.
  const isDay = new Date(day).toJSON()?.startsWith(day);
  if (!isDay || Number.isNaN(at)) throw new Error('The event has no valid time.');
  const utcTime = toCalendarTime(new Date(at).toISOString());
  return { at, day: day.replaceAll('-', ''), time: zone ? utcTime : utcTime.replace('Z', '') };
}

function nextDay(day: string): string {
  const date = new Date(`${day.slice(0, 4)}-${day.slice(4, 6)}-${day.slice(6)}T00:00:00Z`);
  date.setUTCDate(date.getUTCDate() + 1);
  return toCalendarTime(date.toISOString()).slice(0, 8);
}

/** Converts "2027-01-04T18:00:00.000Z" to "20270104T180000Z". */
function toCalendarTime(time: string): string {
  return time.replace(/[-:]|\.\d+/g, '');
}

function escapeText(text: string): string {
  return text.replace(/[\\;,]/g, '\\$&').replace(/\r\n?|\n/g, '\\n');
}

/** iCalendar files allow 75 bytes per line. Continuation lines begin with a space. */
function wrapLine(line: string): string {
  const fullRows: string[] = [];
  let row = '';
  for (const character of line) {
    if (new TextEncoder().encode(row + character).length > 75) {
      fullRows.push(row);
      row = ' ';
    }
    row += character;
  }
  return [...fullRows, row].join('\r\n');
}
