/** "2026-12-31T23:34" lets the shop's day begin there, so that it can be tried by night at noon. */
const { SHOP_CLOCK } = process.env;
const offsetMs = SHOP_CLOCK ? Date.parse(SHOP_CLOCK) - Date.now() : 0;

/** What time it is in the shop. */
export function currentShopTime(): Date {
  return new Date(Date.now() + offsetMs);
}
