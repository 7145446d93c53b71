/** A product of the sample shop. Prices are in cents. */
export interface Product {
  /**
   * Carts store this id with a count, and `findProductsInCart` skips ids that `findProduct`
   * doesn't know. So after a product is renamed here, it disappears from carts that were filled
   * under its old id.
   */
  readonly id: string;
  readonly name: string;
  /**
   * In `products`, the spaces after digits are no-break spaces, so a comparison with text typed
   * with ordinary spaces fails.
   */
  readonly detail: string;
  /**
   * The regular price of one piece, which applies unless `unitPriceFor` chooses the bulk price.
   */
  readonly price: number;
  /**
   * The higher price that applied before a reduction. The cart page also fills it when a bulk
   * price applies: six lagers get the price 119 and the old price 139.
   */
  readonly oldPrice?: number;
  /** A lower price per piece, for orders of at least `from` pieces. */
  readonly bulk?: { readonly from: number; readonly price: number };
  /**
   * The `id` of a `Category`. It is a plain string, so the compiler doesn't notice a misspelled
   * one.
   */
  readonly category: string;
  /**
   * Comes from `descriptions`, and is empty if the product has no entry there.
   */
  readonly about: string;
  /** Whether the folder `pictures` has a video of the product (.webm) and its cover picture (.webp). */
  readonly hasVideo?: boolean;
}

export interface Category {
  /**
   * Products refer to their category by this value, so a change here also needs a change in
   * `productList`.
   */
  readonly id: string;
  readonly name: string;
  readonly picture: string;
  /** The name of the picture at the top of the category's page. */
  readonly banner: string;
}

export const categories: readonly Category[] = [
  { id: 'drinks', name: 'Drinks', picture: 'sparkling_water', banner: 'banner_cold_drinks' },
  { id: 'beer-wine', name: 'Beer & wine', picture: 'beer', banner: 'banner_cold_drinks' },
  { id: 'snacks', name: 'Snacks', picture: 'chips', banner: 'banner_snacks' },
  { id: 'fresh', name: 'Fresh', picture: 'avocado', banner: 'banner_groceries' },
];

/**
 * The keys are product ids. The type allows any string as a key, so a misspelled key causes no
 * compiler error, and its product gets an empty text.
 */
const descriptions: Readonly<Record<string, string>> = {
  cola: 'Cold from the fridge, with a slice of lemon if you like.',
  sparkling_water: 'Fine bubbles, no sugar, nothing else.',
  water: 'Spring water for the whole week.',
  orange_juice: 'Pressed this morning from ripe oranges. Keep it cold and finish it within three days.',
  orange_soda: 'Sweet, fruity and best with a lot of ice.',
  coffee: 'Medium roast from the southern hills: chocolate, caramel and a little orange.',
  beer: 'Light and crisp. For adults only.',
  beer_can: 'Cloudy, soft and a little spicy. For adults only.',
  red_wine: 'Dark cherries and a hint of oak. For adults only.',
  ice: 'Clear cubes that melt slowly.',
  chips: 'Thin potatoes, sunflower oil, sea salt.',
  peanuts: 'Roasted in the shell and lightly salted.',
  popcorn: 'Ready for the film.',
  chocolate: 'Seventy per cent cocoa with a long finish.',
  cookies: 'Crumbly, golden and made with real butter.',
  avocado: 'Creamy and ripe today. Keep it in the fridge once it is soft.',
  bananas: 'Yellow with a green tip: good for the next four days.',
  apple: 'Sweet, juicy and crisp.',
  lemons: 'Unwaxed, so the peel is good too.',
  milk: 'From farms nearby.',
  eggs: 'From hens that walk on grass.',
  cheese: 'Melts well and tastes of milk and hay.',
  yogurt: 'Thick and not too sour.',
  bread: 'Sourdough with a dark crust, baked at five this morning.',
};

/**
 * Each id must be unique, because `findProduct` returns the first match and would never reach a
 * second product with the same id.
 */
const productList: readonly Omit<Product, 'about'>[] = [
  { id: 'cola', name: 'Cola', detail: '6 cans · 330 ml', price: 449, oldPrice: 549, category: 'drinks' },
  { id: 'sparkling_water', name: 'Sparkling water', detail: 'Bottle · 1 l', price: 129, category: 'drinks' },
  { id: 'water', name: 'Still water', detail: '6 bottles · 1.5 l', price: 389, category: 'drinks' },
  { id: 'orange_juice', name: 'Orange juice', detail: 'Carton · 1 l', price: 299, category: 'drinks', hasVideo: true },
  { id: 'orange_soda', name: 'Orange soda', detail: 'Bottle · 1.5 l', price: 179, category: 'drinks' },
  { id: 'coffee', name: 'Ground coffee', detail: 'Pack · 500 g', price: 699, oldPrice: 849, category: 'drinks' },
  {
    id: 'beer',
    name: 'Lager beer',
    detail: 'Bottle · 330 ml',
    price: 139,
    bulk: { from: 6, price: 119 },
    category: 'beer-wine',
  },
  { id: 'beer_can', name: 'Wheat beer', detail: '4 cans · 500 ml', price: 529, category: 'beer-wine' },
  { id: 'red_wine', name: 'Red wine', detail: 'Bottle · 750 ml', price: 1199, oldPrice: 1399, category: 'beer-wine' },
  { id: 'ice', name: 'Ice cubes', detail: 'Bag · 2 kg', price: 199, category: 'beer-wine' },
  { id: 'chips', name: 'Sea salt chips', detail: 'Bag · 150 g', price: 219, category: 'snacks' },
  { id: 'peanuts', name: 'Roasted peanuts', detail: 'Jar · 200 g', price: 249, category: 'snacks' },
  { id: 'popcorn', name: 'Popcorn', detail: 'Bag · 90 g', price: 169, category: 'snacks' },
  { id: 'chocolate', name: 'Dark chocolate', detail: 'Bar · 100 g', price: 239, oldPrice: 289, category: 'snacks' },
  { id: 'cookies', name: 'Butter cookies', detail: 'Pack · 250 g', price: 279, category: 'snacks' },
  { id: 'avocado', name: 'Avocado', detail: 'Ripe, ready to eat', price: 99, category: 'fresh' },
  { id: 'bananas', name: 'Bananas', detail: 'Bunch · about 1 kg', price: 149, category: 'fresh' },
  { id: 'apple', name: 'Red apples', detail: '4 pieces · about 700 g', price: 199, category: 'fresh' },
  { id: 'lemons', name: 'Lemons', detail: 'Net · 500 g', price: 159, category: 'fresh' },
  {
    id: 'milk',
    name: 'Whole milk',
    detail: 'Bottle · 1 l',
    price: 119,
    bulk: { from: 4, price: 99 },
    category: 'fresh',
  },
  { id: 'eggs', name: 'Free-range eggs', detail: '10 pieces', price: 349, category: 'fresh' },
  { id: 'cheese', name: 'Mild cheese', detail: 'Piece · 300 g', price: 429, category: 'fresh' },
  { id: 'yogurt', name: 'Plain yogurt', detail: 'Cup · 500 g', price: 189, category: 'fresh' },
  { id: 'bread', name: 'Country bread', detail: 'Loaf · 750 g', price: 319, category: 'fresh' },
];

/**
 * Created once, when the module loads. The spread has to come first, so that the new `detail`
 * replaces the one from the list. The lookbehind keeps the digit itself out of the match: in "6
 * cans · 330 ml", the spaces after 6 and 330 are replaced, while those around the dot stay
 * ordinary and still allow a line break.
 */
export const products: readonly Product[] = productList.map((product) => ({
  ...product,
  // A no-break space keeps each number on the same line as its unit: "330 ml".
  detail: product.detail.replace(/(?<=\d) /g, '\u00a0'),
  about: descriptions[product.id] ?? '',
}));

/**
 * Gifts share the cart with products but aren't part of `products`. So `findProduct` doesn't find
 * them, and they add nothing to the price of the cart. Their ids must differ from all product ids,
 * because the cart has one count per id.
 */
export interface Gift {
  readonly id: string;
  readonly name: string;
  /**
   * The cost of one piece, in loyalty points.
   */
  readonly points: number;
}

/** Gifts that shoppers get for their loyalty points. */
export const gifts: readonly Gift[] = [
  { id: 'gift-cap', name: 'Cap', points: 300 },
  { id: 'gift-mug', name: 'Mug', points: 500 },
  { id: 'gift-towel', name: 'Beach towel', points: 900 },
];

/**
 * Sample data: the loyalty points collected in each month, the same for every shopper. The last entry is the current
 * month.
 */
export const pointsPerMonth = [260, 310, 180, 420, 390, 440];

export function findGift(id: string): Gift | undefined {
  return gifts.find((gift) => gift.id === id);
}

/** How many loyalty points these order lines cost. Only gifts cost points. */
export function pointsSpentOn(lines: readonly { readonly id: string; readonly count: number }[]): number {
  // Two caps, one mug and three colas cost 300 * 2 + 500 + 0 = 1100 points. Without any lines, the
  // result is 0.
  return lines.reduce((sum, { id, count }) => sum + (findGift(id)?.points ?? 0) * count, 0);
}

/**
 * Accepts undefined, so that callers can pass on an optional id. The result is the shared object
 * from `products`, so a caller that needs other prices has to make a copy, as `withPriceForCount`
 * does.
 */
export function findProduct(id: string | undefined): Product | undefined {
  return products.find((product) => product.id === id);
}

/** The price per piece when a shopper buys `count` pieces. */
export function unitPriceFor({ price, bulk }: Product, count: number): number {
  // The bulk price applies from exactly `from` pieces, and to all pieces rather than only the
  // additional ones: five lagers cost 5 * 139 = 695 cents, six cost 6 * 119 = 714.
  return bulk && count >= bulk.from ? bulk.price : price;
}

export function formatCentsAsDollars(cents: number): string {
  // 1199 becomes "$11.99", and 1000 becomes "$10.00".
  return dollarFormat.format(cents / 100);
}

/**
 * One formatter serves all calls. It is a constant below the function that uses it, so
 * `formatCentsAsDollars` would throw if something called it before the module has run this line.
 */
const dollarFormat = new Intl.NumberFormat('en-US', { style: 'currency', currency: 'USD' });
