/** A product of the sample shop. Prices are in cents. */
export interface Product {
  readonly id: string;
  readonly name: string;
  readonly detail: string;
  readonly price: number;
  readonly oldPrice?: number;
  /** A lower price per piece, for orders of at least `from` pieces. */
  readonly bulk?: { readonly from: number; readonly price: number };
  readonly category: string;
  readonly about: string;
  /** Whether the folder `pictures` has a video of the product (.webm) and its cover picture (.webp). */
  readonly hasVideo?: boolean;
}

export interface Category {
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

export const products: readonly Product[] = [
  createProduct(
    'cola',
    'Cola',
    '6 cans · 330 ml',
    449,
    'drinks',
    'Cold from the fridge, with a slice of lemon if you like.',
    549,
  ),
  createProduct(
    'sparkling_water',
    'Sparkling water',
    'Bottle · 1 l',
    129,
    'drinks',
    'Fine bubbles, no sugar, nothing else.',
  ),
  createProduct('water', 'Still water', '6 bottles · 1.5 l', 389, 'drinks', 'Spring water for the whole week.'),
  {
    ...createProduct(
      'orange_juice',
      'Orange juice',
      'Carton · 1 l',
      299,
      'drinks',
      'Pressed this morning from ripe oranges. Keep it cold and finish it within three days.',
    ),
    hasVideo: true,
  },
  createProduct(
    'orange_soda',
    'Orange soda',
    'Bottle · 1.5 l',
    179,
    'drinks',
    'Sweet, fruity and best with a lot of ice.',
  ),
  createProduct(
    'coffee',
    'Ground coffee',
    'Pack · 500 g',
    699,
    'drinks',
    'Medium roast from the southern hills: chocolate, caramel and a little orange.',
    849,
  ),
  {
    ...createProduct('beer', 'Lager beer', 'Bottle · 330 ml', 139, 'beer-wine', 'Light and crisp. For adults only.'),
    bulk: { from: 6, price: 119 },
  },
  createProduct(
    'beer_can',
    'Wheat beer',
    '4 cans · 500 ml',
    529,
    'beer-wine',
    'Cloudy, soft and a little spicy. For adults only.',
  ),
  createProduct(
    'red_wine',
    'Red wine',
    'Bottle · 750 ml',
    1199,
    'beer-wine',
    'Dark cherries and a hint of oak. For adults only.',
    1399,
  ),
  createProduct('ice', 'Ice cubes', 'Bag · 2 kg', 199, 'beer-wine', 'Clear cubes that melt slowly.'),
  createProduct('chips', 'Sea salt chips', 'Bag · 150 g', 219, 'snacks', 'Thin potatoes, sunflower oil, sea salt.'),
  createProduct('peanuts', 'Roasted peanuts', 'Jar · 200 g', 249, 'snacks', 'Roasted in the shell and lightly salted.'),
  createProduct('popcorn', 'Popcorn', 'Bag · 90 g', 169, 'snacks', 'Ready for the film.'),
  createProduct(
    'chocolate',
    'Dark chocolate',
    'Bar · 100 g',
    239,
    'snacks',
    'Seventy per cent cocoa with a long finish.',
    289,
  ),
  createProduct(
    'cookies',
    'Butter cookies',
    'Pack · 250 g',
    279,
    'snacks',
    'Crumbly, golden and made with real butter.',
  ),
  createProduct(
    'avocado',
    'Avocado',
    'Ripe, ready to eat',
    99,
    'fresh',
    'Creamy and ripe today. Keep it in the fridge once it is soft.',
  ),
  createProduct(
    'bananas',
    'Bananas',
    'Bunch · about 1 kg',
    149,
    'fresh',
    'Yellow with a green tip: good for the next four days.',
  ),
  createProduct('apple', 'Red apples', '4 pieces · about 700 g', 199, 'fresh', 'Sweet, juicy and crisp.'),
  createProduct('lemons', 'Lemons', 'Net · 500 g', 159, 'fresh', 'Unwaxed, so the peel is good too.'),
  {
    ...createProduct('milk', 'Whole milk', 'Bottle · 1 l', 119, 'fresh', 'From farms nearby.'),
    bulk: { from: 4, price: 99 },
  },
  createProduct('eggs', 'Free-range eggs', '10 pieces', 349, 'fresh', 'From hens that walk on grass.'),
  createProduct('cheese', 'Mild cheese', 'Piece · 300 g', 429, 'fresh', 'Melts well and tastes of milk and hay.'),
  createProduct('yogurt', 'Plain yogurt', 'Cup · 500 g', 189, 'fresh', 'Thick and not too sour.'),
  createProduct(
    'bread',
    'Country bread',
    'Loaf · 750 g',
    319,
    'fresh',
    'Sourdough with a dark crust, baked at five this morning.',
  ),
];

export interface Gift {
  readonly id: string;
  readonly name: string;
  readonly points: number;
}

/** Gifts that shoppers get for their loyalty points. */
export const gifts: readonly Gift[] = [
  { id: 'gift-cap', name: 'Cap', points: 300 },
  { id: 'gift-mug', name: 'Mug', points: 500 },
  { id: 'gift-towel', name: 'Beach towel', points: 900 },
];

/** Loyalty points that each shopper has collected, by month. The last entry is the current month. */
export const pointsPerMonth = [260, 310, 180, 420, 390, 440];

export function findGift(id: string): Gift | undefined {
  return gifts.find((gift) => gift.id === id);
}

/** How many loyalty points these order lines cost. Only gifts cost points. */
export function pointsSpentOn(lines: readonly { readonly id: string; readonly count: number }[]): number {
  return lines.reduce((sum, { id, count }) => sum + (findGift(id)?.points ?? 0) * count, 0);
}

export function findProduct(id: string | undefined): Product | undefined {
  return products.find((product) => product.id === id);
}

/** The price per piece when a shopper buys `count` pieces. */
export function unitPriceFor({ price, bulk }: Product, count: number): number {
  return bulk && count >= bulk.from ? bulk.price : price;
}

export function formatMoney(cents: number): string {
  return dollarFormat.format(cents / 100);
}

const dollarFormat = new Intl.NumberFormat('en-US', { style: 'currency', currency: 'USD' });

function createProduct(
  id: string,
  name: string,
  detail: string,
  price: number,
  category: string,
  about: string,
  oldPrice?: number,
): Product {
  return {
    id,
    name,
    // A no-break space keeps each number on the same line as its unit: "330 ml".
    detail: detail.replace(/(?<=\d) /g, '\u00a0'),
    price,
    category,
    about,
    ...(oldPrice ? { oldPrice } : {}),
  };
}
