/**
 * Whether a time (milliseconds since 1970) is at most `maxAgeMs` ago. A time in the future isn't recent: it was noted
 * while the phone's clock was wrong.
 */
export function isRecent(time: number, maxAgeMs: number): boolean {
  const age = Date.now() - time;
  return age >= 0 && age < maxAgeMs;
}
