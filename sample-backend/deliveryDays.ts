/** The days for which the shop takes orders at a time, "2026-12-31" and so on: the same day and the next two weeks. */
export function deliveryDays(now = new Date()): readonly string[] {
  const day = (ahead: number) => new Date(Date.UTC(now.getFullYear(), now.getMonth(), now.getDate() + ahead));
  return Array.from({ length: 14 }, (_, ahead) => day(ahead).toISOString().slice(0, 10));
}

/** "Today", or "Saturday, January 2" in the shopper's language. */
export function dayLine(date: string, language: string): string {
  if (date === deliveryDays()[0]) return 'Today';
  return new Date(date).toLocaleDateString(language, {
    weekday: 'long',
    month: 'long',
    day: 'numeric',
    timeZone: 'UTC',
  });
}
