/** Returns the phone's local time without a time zone, as the backend expects it: "2026-12-30T16:28:05.123". */
export function currentLocalIsoDateTime(): string {
  const now = new Date();
  const minute = 60_000;
  return new Date(now.getTime() - now.getTimezoneOffset() * minute).toISOString().replace('Z', '');
}
