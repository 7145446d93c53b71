/** "2026-12-30T16:28:05.123", as the phone's clock shows it: the backend expects no time zone. */
export function currentLocalTime(): string {
  const now = new Date();
  const minute = 60_000;
  return new Date(now.getTime() - now.getTimezoneOffset() * minute).toISOString().replace('Z', '');
}
