// The products of the paint shop. Prices are whole dollars, because pages show numbers without formatting.
export const colours = {
  sky: { name: 'Sky blue', price: 12 },
  moss: { name: 'Moss green', price: 14 },
  brick: { name: 'Brick red', price: 17 },
};
/** `price` is added to the price of each litre. */
export const finishes = {
  matt: { name: 'Matt', price: 0 },
  satin: { name: 'Satin', price: 2 },
  gloss: { name: 'Gloss', price: 5 },
};
export const extras = {
  roller: { name: 'Roller', price: 7 },
  tape: { name: 'Masking tape', price: 3 },
};
export const branches = { harbour: 'Harbour', station: 'Station', hill: 'Castle hill' };
export const payments = ['Card', 'Cash', 'Invoice'];
/** Discounts in percent. */
export const vouchers = { SPRING: 10, PAINTER: 25 };
export const maxLitres = 12;

/** The price of one line in the cart, with all extras. */
export function calculatePrice({ colour, finish, litres, withExtras }) {
  const paint = (colours[colour].price + finishes[finish].price) * litres;
  return withExtras.reduce((sum, extra) => sum + extras[extra].price, paint);
}

export function calculateSum({ lines, voucher }) {
  const sum = lines.reduce((sum, line) => sum + calculatePrice(line) * line.amount, 0);
  return Math.round(sum * (100 - (vouchers[voucher] ?? 0))) / 100;
}

export const formatDollars = (dollars) => `$${dollars.toFixed(2)}`;
