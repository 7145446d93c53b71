import { splitIntoPlainWords } from '../words.ts';

/**
 * Port Linden, the invented town in which the sample shop delivers. Coordinates are pixels of the map at zoom level 16.
 * The market square is their origin, x grows to the right, and y grows downwards.
 */

export type MapPoint = readonly [x: number, y: number];
export type MapLine = readonly MapPoint[];

export interface Street {
  readonly name: string;
  readonly line: MapLine;
  readonly isMain: boolean;
}

interface Position {
  readonly latitude: number;
  readonly longitude: number;
}

/** The width of the whole world map in pixels of zoom level 16. */
const worldWidth = 256 * 2 ** 16;
/** The position of the market square on the world map, in pixels of zoom level 16. */
export const marketSquare: MapPoint = [6_990_000, 6_150_000];

/** The streets as a straight grid, with their distance from the market square. `bendStreetPoint` makes them curved. */
const horizontalStreets = new Map([
  ['Orchard Road', -390],
  ['Mill Lane', -290],
  ['Garden Street', -190],
  ['Baker Street', -95],
  ['Market Street', 0],
  ['Chapel Street', 100],
  ['Harbour Street', 200],
  ['Quay Road', 290],
]);
const verticalStreets = new Map([
  ['West Row', -650],
  ['Weaver Street', -540],
  ['Elm Avenue', -440],
  ['Tanner Lane', -330],
  ['River Street', -220],
  ['Church Street', -120],
  ['Station Road', 0],
  ['School Lane', 110],
  ['Lime Street', 215],
  ['Cooper Street', 330],
  ['Lighthouse Road', 440],
]);
const isMainStreet = (name: string) => ['Market Street', 'Station Road', 'Quay Road'].includes(name);

/** Moves a point of the straight grid to its place in the town, whose streets are curved. */
export function bendStreetPoint([x, y]: MapPoint): MapPoint {
  return [x + 60 * Math.sin(y / 420), y + 45 * Math.sin(x / 380) + 0.05 * x];
}

/** Returns the curved line of a street on the map. `from` and `to` are its ends in the straight grid. */
function streetLine(from: MapPoint, to: MapPoint): MapLine {
  const steps = Math.max(1, Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / 30));
  return Array.from({ length: steps + 1 }, (_, step) => {
    const part = step / steps;
    return bendStreetPoint([from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part]);
  });
}

export const streets: readonly Street[] = [
  ...[...horizontalStreets].map(([name, y]) => ({ name, line: streetLine([-650, y], [440, y]) })),
  ...[...verticalStreets].map(([name, x]) => ({ name, line: streetLine([x, 290], [x, -390]) })),
].map((street) => ({ ...street, isMain: isMainStreet(street.name) }));

/** The outline of the area between four streets, without the pavement along them. */
export function areaBetweenStreets(
  leftStreet: string,
  rightStreet: string,
  topStreet: string,
  bottomStreet: string,
  pavementPx = 7,
): MapLine {
  const [x1, x2] = [
    distanceOfStreet(verticalStreets, leftStreet) + pavementPx,
    distanceOfStreet(verticalStreets, rightStreet) - pavementPx,
  ];
  const [y1, y2] = [
    distanceOfStreet(horizontalStreets, topStreet) + pavementPx,
    distanceOfStreet(horizontalStreets, bottomStreet) - pavementPx,
  ];
  return [
    ...streetLine([x1, y1], [x2, y1]),
    ...streetLine([x2, y1], [x2, y2]),
    ...streetLine([x2, y2], [x1, y2]),
    ...streetLine([x1, y2], [x1, y1]),
  ];
}

function distanceOfStreet(streetDistances: ReadonlyMap<string, number>, name: string): number {
  return streetDistances.get(name) ?? 0;
}

export const park = areaBetweenStreets('School Lane', 'Cooper Street', 'Mill Lane', 'Baker Street');
export const river: MapLine = Array.from({ length: 50 }, (_, step) => {
  const y = -1060 + step * 29;
  return bendStreetPoint([-275 + 14 * Math.sin(y / 70) + Math.min(0, y + 440) * 0.3, y]);
});

interface Sign {
  readonly name: string;
  readonly spot: MapPoint;
  /** The rotation in degrees, clockwise. */
  readonly angle: number;
  readonly isMain: boolean;
}

/** The street names on the map, except for those that would lie in the park or in the river. */
export const signs: readonly Sign[] = findSignPlaces()
  .filter(({ middle }) => !isInPark(middle) && !isInRiver(middle))
  .map(createSign);

interface SignPlace {
  readonly name: string;
  /** The middle of the name in the straight grid. */
  readonly middle: MapPoint;
  /** The direction in which the name is written: `[1, 0]` is to the right, and `[0, -1]` is upwards. */
  readonly direction: MapPoint;
}

function findSignPlaces(): readonly SignPlace[] {
  const horizontalNames = [...horizontalStreets].flatMap(([name, y], index) =>
    everyThird(middlesOfBlocks(verticalStreets), index).map(
      (x): SignPlace => ({ name, middle: [x, y], direction: [1, 0] }),
    ),
  );
  // The names of vertical streets are written from bottom to top, and their blocks are counted in this direction, too.
  // Instead of 2, any other offset would only move the names to other blocks.
  const verticalNames = [...verticalStreets].flatMap(([name, x], index) =>
    everyThird(middlesOfBlocks(horizontalStreets).toReversed(), index + 2).map(
      (y): SignPlace => ({ name, middle: [x, y], direction: [0, -1] }),
    ),
  );
  return [...horizontalNames, ...verticalNames];
}

/** Creates the sign for a place in the straight grid. On the map, the name follows the curve of its street. */
function createSign({ name, middle: [x, y], direction: [dx, dy] }: SignPlace): Sign {
  const from = bendStreetPoint([x - 10 * dx, y - 10 * dy]);
  const to = bendStreetPoint([x + 10 * dx, y + 10 * dy]);
  return { name, spot: bendStreetPoint([x, y]), angle: angleBetween(from, to), isMain: isMainStreet(name) };
}

/** Returns the middle of each block: the part of a street between two of the streets that cross it. */
function middlesOfBlocks(crossingStreets: ReadonlyMap<string, number>): readonly number[] {
  return gapsBetween([...crossingStreets.values()]).map(({ start, end }) => (start + end) / 2);
}

/**
 * Returns every third block of a street, where the name of the street is written. Neighbouring streets have different
 * offsets, so that their names don't form a line.
 */
function everyThird(blocks: readonly number[], offset: number): readonly number[] {
  return blocks.filter((_, index) => (index + offset) % 3 === 0);
}

/** A space between two neighbouring streets. */
interface Gap {
  readonly start: number;
  readonly end: number;
}

/** Returns the spaces between parallel streets, from their distances to the market square. */
function gapsBetween(distances: readonly number[]): readonly Gap[] {
  const sorted = distances.toSorted((one, other) => one - other);
  return sorted.slice(1).map((end, index) => ({ start: sorted[index] ?? end, end }));
}

/** Returns the direction from one point to another, in degrees clockwise from the right. */
function angleBetween([fromX, fromY]: MapPoint, [toX, toY]: MapPoint): number {
  return (Math.atan2(toY - fromY, toX - fromX) * 180) / Math.PI;
}

function isInRiver([x]: MapPoint): boolean {
  return x > -330 && x < -220;
}

function isInPark([x, y]: MapPoint): boolean {
  return x > 110 && x < 330 && y > -290 && y < -95;
}

/** The outlines of all houses. Each block has two rows of houses, back to back. */
export const houses: readonly MapLine[] = findBuildingBlocks().flatMap(createHousesIn);

interface Block {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

/** Returns the blocks with houses: all areas between the streets, except for those at the river and in the park. */
function findBuildingBlocks(): readonly Block[] {
  const pavement = 11;
  const columns = gapsBetween([...verticalStreets.values()]);
  const rows = gapsBetween([...horizontalStreets.values()]);
  const blocks = columns.flatMap((column) =>
    rows.map((row) => ({
      left: column.start + pavement,
      right: column.end - pavement,
      top: row.start + pavement,
      bottom: row.end - pavement,
    })),
  );
  return blocks.filter(({ left, top }) => !isInRiver([left, top]) && !isInPark([left, top]));
}

/** Fills a block with two rows of houses, one along the upper street and one along the lower street. */
function createHousesIn(block: Block): readonly MapLine[] {
  // An alley with a width of 8 pixels separates the yards of the two rows.
  const middle = (block.top + block.bottom) / 2;
  const [upperRowEnd, lowerRowStart] = [middle - 4, middle + 4];
  return dividePlots(block).flatMap(({ start, end }) => {
    const upperHouse = houseOutline(start, end, block.top, upperRowEnd - yardLength(start, block.top));
    const lowerHouse = houseOutline(start, end, lowerRowStart + yardLength(start, lowerRowStart), block.bottom);
    return [
      ...(hasHouse(start, block.top) ? [upperHouse] : []),
      ...(hasHouse(start, lowerRowStart) ? [lowerHouse] : []),
    ];
  });
}

/** Divides a block into plots of different widths, from left to right. Neighbouring houses are 3 pixels apart. */
function dividePlots({ left, right, top }: Block): readonly Gap[] {
  const minWidth = 12;
  const plots: Gap[] = [];
  let start = left;
  while (start < right - minWidth) {
    const width = 14 + 14 * pseudoRandom(start, top);
    plots.push({ start, end: Math.min(start + width - 3, right) });
    start += width;
  }
  return plots;
}

/** Whether there is a house on a plot. A few plots are empty. */
function hasHouse(x: number, rowStart: number): boolean {
  return pseudoRandom(rowStart, x) < 0.92;
}

function yardLength(x: number, rowStart: number): number {
  return 14 * pseudoRandom(x, rowStart);
}

function houseOutline(left: number, right: number, top: number, bottom: number): MapLine {
  return [
    bendStreetPoint([left, top]),
    bendStreetPoint([right, top]),
    bendStreetPoint([right, bottom]),
    bendStreetPoint([left, bottom]),
  ];
}

/**
 * Returns a number from 0 to 1 that looks random but is always the same for the same arguments, so that a house looks
 * the same on every map tile that shows it. Swapped arguments give another number: `hasHouse` swaps them, so that its
 * result doesn't depend on the length of the yard.
 */
function pseudoRandom(a: number, b: number): number {
  const value = Math.sin(a * 12.9898 + b * 78.233) * 43758.5453;
  return value - Math.floor(value);
}

/** The position of the shop, where the couriers start. */
export const shopPosition = toPosition([0, 0]);

/** Returns the street of an address such as "12 Harbour Street", or undefined if the town has no such street. */
export function findKnownStreetIn(address: string): string | undefined {
  const plain = (text: string) => ` ${splitIntoPlainWords(text).join(' ')} `;
  return streets.find(({ name }) => plain(address).includes(plain(name)))?.name;
}

/** Returns the street whose name is most similar to the typed address: "Mill Lane" for "5 Mil Lane". */
export function findMostSimilarStreet(address: string): string {
  const typedPairs = letterPairsIn(address);
  const similarity = (name: string) => {
    const pairs = letterPairsIn(name);
    return pairs.filter((pair) => typedPairs.includes(pair)).length / (pairs.length + typedPairs.length);
  };
  return streets.map(({ name }) => name).reduce((best, name) => (similarity(name) > similarity(best) ? name : best));
}

/** Returns all pairs of neighbouring letters in an address. Its house number is left out. */
function letterPairsIn(address: string): readonly string[] {
  const letters = splitIntoPlainWords(address.replace(/\d/g, '')).join(' ');
  return Array.from(letters.slice(1), (letter, index) => `${letters[index]}${letter}`);
}

/** Returns the route from the shop to an address such as "12 Harbour Street". */
export function routeFromShopTo(address: string): readonly Position[] {
  const street = findKnownStreetIn(address) ?? findMostSimilarStreet(address);
  const corner: MapPoint = horizontalStreets.has(street)
    ? [0, distanceOfStreet(horizontalStreets, street)]
    : [distanceOfStreet(verticalStreets, street), 0];
  const house = findHouse(street, Number(/\d+/.exec(address)?.[0] ?? 1));
  return [...streetLine([0, 0], corner), ...streetLine(corner, house).slice(1)].map(toPosition);
}

/**
 * Returns the position of a house in the straight grid. `bendStreetPoint` then moves the house to the curved street.
 * House numbers start at the crossing with Market Street or Station Road. Even numbers are to the right or below, odd
 * numbers to the left or above.
 */
function findHouse(street: string, number: number): MapPoint {
  const [evenLength, oddLength] = horizontalStreets.has(street) ? [440, 650] : [290, 390];
  const along = number % 2 === 0 ? (number * houseWidth) % evenLength : -((number * houseWidth) % oddLength);
  return horizontalStreets.has(street)
    ? [along, distanceOfStreet(horizontalStreets, street)]
    : [distanceOfStreet(verticalStreets, street), along];
}

/** The width of a house with its yard. */
const houseWidth = 9;
/**
 * The highest house number. The longest street ends 650 pixels from the market square and has room for this many
 * houses.
 */
const maxHouseNumber = 72;

/** Returns the address of the house that is closest to a position. */
export function findNearestAddress(position: Position): string {
  const [x, y] = toMapPoint(position);
  const distanceTo = (spot: MapPoint) => Math.hypot(spot[0] - x, spot[1] - y);
  const nearest = [...horizontalStreets.keys(), ...verticalStreets.keys()]
    .flatMap((street) => Array.from({ length: maxHouseNumber }, (_, index) => ({ street, number: index + 1 })))
    .map((address) => ({
      ...address,
      distance: distanceTo(bendStreetPoint(findHouse(address.street, address.number))),
    }))
    .reduce((best, address) => (address.distance < best.distance ? address : best));
  return `${nearest.number} ${nearest.street}`;
}

/**
 * Returns the center and zoom level at which a map shows all positions. They must fit into 240 × 130 pixels: the size
 * of a map on a narrow phone, without the margin for the pins. The function calculates in map pixels at zoom level 16.
 */
export function fitMapToPositions(positions: readonly Position[]): {
  readonly center: Position;
  readonly zoom: number;
} {
  const spots = positions.map(toMapPoint);
  const [[left, right], [top, bottom]] = [minAndMax(spots.map(([x]) => x)), minAndMax(spots.map(([, y]) => y))];
  // One pixel of the shown map covers `scale` pixels of the map at zoom level 16. The minimum keeps some streets
  // visible around positions that are close together.
  const minScale = 0.6;
  const scale = Math.max(minScale, (right - left) / 240, (bottom - top) / 130);
  // Pins stand above their position, so the center is moved up by half their height.
  const halfPinHeight = 20 * scale;
  return {
    center: toPosition([(left + right) / 2, (top + bottom) / 2 - halfPinHeight]),
    // Each zoom level doubles the size of the map. At a scale of 1 the level is 16, and at a scale of 2 it is 15.
    zoom: Number((16 - Math.log2(scale)).toFixed(2)),
  };
}

function minAndMax(numbers: readonly number[]): readonly [least: number, most: number] {
  return [Math.min(...numbers), Math.max(...numbers)];
}

function toPosition([x, y]: MapPoint): Position {
  const [worldX, worldY] = [(marketSquare[0] + x) / worldWidth, (marketSquare[1] + y) / worldWidth];
  const latitude = (Math.atan(Math.sinh(Math.PI * (1 - 2 * worldY))) * 180) / Math.PI;
  return { latitude: roundDegrees(latitude), longitude: roundDegrees(worldX * 360 - 180) };
}

function toMapPoint({ latitude, longitude }: Position): MapPoint {
  const worldY = (1 - Math.asinh(Math.tan((latitude * Math.PI) / 180)) / Math.PI) / 2;
  return [((longitude + 180) / 360) * worldWidth - marketSquare[0], worldY * worldWidth - marketSquare[1]];
}

/** Rounds to six decimal places, which is about a tenth of a metre. */
function roundDegrees(degrees: number): number {
  return Number(degrees.toFixed(6));
}
