/**
 * Whether a moment, in milliseconds since 1970, lies so little back. One in the future was noted while the phone's clock
 * was wrong, and may be as old as anything.
 */
export function isRecent(time: number, maxAgeMs: number): boolean {
  const age = Date.now() - time;
  return age >= 0 && age < maxAgeMs;
}
