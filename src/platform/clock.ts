/**
 * Whether a moment, in milliseconds since 1970, lies so little back. One in the future was noted while the phone's clock
 * was wrong, and may be as old as anything.
 */
export function isRecent(moment: number, milliseconds: number): boolean {
  const age = Date.now() - moment;
  return age >= 0 && age < milliseconds;
}
