/**
 * The simulated time at which the backend starts, such as "2026-12-31T23:34". With this setting, developers can test at
 * noon how the shop behaves at night.
 */
const { SHOP_CLOCK } = process.env;
const offsetMs = SHOP_CLOCK ? Date.parse(SHOP_CLOCK) - Date.now() : 0;

/** The current time, or the simulated time if `SHOP_CLOCK` is set. */
export function currentOrSimulatedTime(): Date {
  return new Date(Date.now() + offsetMs);
}
