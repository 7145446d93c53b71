import { wordsIn } from '../words.ts';

/**
 * Port Linden, the town that the sample shop delivers in. It lies on an island that no other map knows. All lengths are
 * pixels of zoom 16, counted from the market square to the right and down.
 */

export type Spot = readonly [x: number, y: number];
export type Line = readonly Spot[];

export interface Street {
  readonly name: string;
  readonly line: Line;
  readonly isMain: boolean;
}

interface Place {
  readonly latitude: number;
  readonly longitude: number;
}

/** The whole earth is so wide at zoom 16. */
const world = 256 * 2 ** 16;
/** The market square, in pixels of the whole earth. */
export const marketSquare: Spot = [6_990_000, 6_150_000];

/** Streets as if the town had been built with a ruler, with their distance from the market square. */
const acrossTown = new Map([
  ['Orchard Road', -390],
  ['Mill Lane', -290],
  ['Garden Street', -190],
  ['Baker Street', -95],
  ['Market Street', 0],
  ['Chapel Street', 100],
  ['Harbour Street', 200],
  ['Quay Road', 290],
]);
const downTown = new Map([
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
const isMain = (name: string) => ['Market Street', 'Station Road', 'Quay Road'].includes(name);

/** But the town is old, and its streets bend. */
export function bend([x, y]: Spot): Spot {
  return [x + 60 * Math.sin(y / 420), y + 45 * Math.sin(x / 380) + 0.05 * x];
}

/** A straight line through the bent town. */
function way(from: Spot, to: Spot): Line {
  const steps = Math.max(1, Math.ceil(Math.hypot(to[0] - from[0], to[1] - from[1]) / 30));
  return Array.from({ length: steps + 1 }, (_, step) => {
    const part = step / steps;
    return bend([from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part]);
  });
}

export const streets: readonly Street[] = [
  ...[...acrossTown].map(([name, y]) => ({ name, line: way([-650, y], [440, y]) })),
  ...[...downTown].map(([name, x]) => ({ name, line: way([x, 290], [x, -390]) })),
].map((street) => ({ ...street, isMain: isMain(street.name) }));

/** What lies between four streets, with a pavement around it. */
export function area(left: string, right: string, top: string, bottom: string, pavement = 7): Line {
  const [x1, x2] = [at(downTown, left) + pavement, at(downTown, right) - pavement];
  const [y1, y2] = [at(acrossTown, top) + pavement, at(acrossTown, bottom) - pavement];
  return [
    ...way([x1, y1], [x2, y1]),
    ...way([x2, y1], [x2, y2]),
    ...way([x2, y2], [x1, y2]),
    ...way([x1, y2], [x1, y1]),
  ];
}

function at(streetsOfTown: ReadonlyMap<string, number>, name: string): number {
  return streetsOfTown.get(name) ?? 0;
}

export const park = area('School Lane', 'Cooper Street', 'Mill Lane', 'Baker Street');
export const river: Line = Array.from({ length: 50 }, (_, step) => {
  const y = -1060 + step * 29;
  return bend([-275 + 14 * Math.sin(y / 70) + Math.min(0, y + 440) * 0.3, y]);
});

interface Sign {
  readonly name: string;
  readonly spot: Spot;
  /** In degrees, clockwise. */
  readonly angle: number;
  readonly isMain: boolean;
}

/** The names of the streets, in every third block and between crossings. */
export const signs: readonly Sign[] = [
  ...signsAlong(acrossTown, downTown, (along, y) => [along, y]),
  // They read upwards.
  ...signsAlong(downTown, acrossTown, (along, x) => [x, -along]),
];

function signsAlong(
  named: ReadonlyMap<string, number>,
  crossing: ReadonlyMap<string, number>,
  spotAt: (along: number, place: number) => Spot,
): Sign[] {
  const isUpwards = named === downTown;
  const crossings = [...crossing.values()].map((place) => (isUpwards ? -place : place)).sort((a, b) => a - b);
  return [...named].flatMap(([name, place], index) =>
    crossings.slice(1).flatMap((end, block) => {
      const middle = (end + (crossings[block] ?? 0)) / 2;
      const spot = spotAt(middle, place);
      if ((block + index) % 3 !== (isUpwards ? 1 : 0) || isInPark(spot) || isInRiver(spot)) return [];
      const [from, to] = [bend(spotAt(middle - 10, place)), bend(spotAt(middle + 10, place))];
      const angle = (Math.atan2(to[1] - from[1], to[0] - from[0]) * 180) / Math.PI;
      return { name, spot: bend(spot), angle, isMain: isMain(name) };
    }),
  );
}

function isInRiver([x]: Spot): boolean {
  return x > -330 && x < -220;
}

function isInPark([x, y]: Spot): boolean {
  return x > 110 && x < 330 && y > -290 && y < -95;
}

/** The corners of all houses: two rows back to back in each block. */
export const houses: readonly Line[] = blocks().flatMap(([x1, x2, y1, y2]) => {
  const found: Line[] = [];
  for (let x = x1; x < x2 - 12; ) {
    const width = 14 + chance(x, y1) * 14;
    for (const [top, bottom] of [
      [y1, (y1 + y2) / 2 - 4],
      [(y1 + y2) / 2 + 4, y2],
    ] as const) {
      const yard = chance(x, top) * 14;
      const [y, end] = top === y1 ? [top, bottom - yard] : [top + yard, bottom];
      const right = Math.min(x + width - 3, x2);
      if (chance(top, x) < 0.92) found.push([bend([x, y]), bend([right, y]), bend([right, end]), bend([x, end])]);
    }
    x += width;
  }
  return found;
});

function blocks(): readonly (readonly [x1: number, x2: number, y1: number, y2: number])[] {
  const [columns, rows] = [[...downTown.values()], [...acrossTown.values()]];
  return columns.slice(1).flatMap((right, column) =>
    rows.slice(1).flatMap((bottom, row) => {
      const [left = 0, top = 0] = [columns[column], rows[row]];
      return isInRiver([left + 1, top]) || isInPark([left + 1, top + 1])
        ? []
        : [[left + 11, right - 11, top + 11, bottom - 11] as const];
    }),
  );
}

/** Always the same for the same numbers, and else as good as thrown dice: from 0 to 1. */
function chance(a: number, b: number): number {
  const value = Math.sin(a * 12.9898 + b * 78.233) * 43758.5453;
  return value - Math.floor(value);
}

/** Where the shop packs and its couriers start. */
export const shopPlace = placeAt([0, 0]);

/** The street of an address such as "12 Harbour Street"; undefined when the town has none of that name. */
export function streetIn(address: string): string | undefined {
  const plain = (text: string) => ` ${wordsIn(text).join(' ')} `;
  return streets.find(({ name }) => plain(address).includes(plain(name)))?.name;
}

/** The street whose name has most in common with what somebody has written: "5 Mil Lane" comes close to Mill Lane. */
export function closestStreet(address: string): string {
  const written = pairsIn(address);
  const closeness = (name: string) => {
    const pairs = pairsIn(name);
    return pairs.filter((pair) => written.includes(pair)).length / (pairs.length + written.length);
  };
  return streets.map(({ name }) => name).reduce((best, name) => (closeness(name) > closeness(best) ? name : best));
}

/** Letters that stand side by side. The number of the house says nothing of the street. */
function pairsIn(text: string): readonly string[] {
  const letters = wordsIn(text.replace(/\d/g, '')).join(' ');
  return Array.from(letters.slice(1), (letter, index) => `${letters[index]}${letter}`);
}

/** The house of an address such as "12 Harbour Street", and the way there from the shop. */
export function wayTo(address: string): readonly Place[] {
  const street = streetIn(address) ?? closestStreet(address);
  const corner: Spot = acrossTown.has(street) ? [0, at(acrossTown, street)] : [at(downTown, street), 0];
  const house = houseOf(street, Number(/\d+/.exec(address)?.[0] ?? 1));
  return [...way([0, 0], corner), ...way(corner, house).slice(1)].map(placeAt);
}

/** Numbers begin where a street meets the shop's: even ones go to the right or down, odd ones to the left or up. */
function houseOf(street: string, number: number): Spot {
  const [even, odd] = acrossTown.has(street) ? [440, 650] : [290, 390];
  const along = number % 2 === 0 ? (number * width) % even : -((number * width) % odd);
  return acrossTown.has(street) ? [along, at(acrossTown, street)] : [at(downTown, street), along];
}

/** Of a house and its yard. */
const width = 9;

/** The address whose house is next to a place. */
export function addressAt(place: Place): string {
  const [x, y] = spotOf(place);
  const distanceTo = (spot: Spot) => Math.hypot(spot[0] - x, spot[1] - y);
  const nearest = [...acrossTown.keys(), ...downTown.keys()]
    .flatMap((street) => Array.from({ length: 72 }, (_, index) => ({ street, number: index + 1 })))
    .map((address) => ({ ...address, distance: distanceTo(bend(houseOf(address.street, address.number))) }))
    .reduce((best, address) => (address.distance < best.distance ? address : best));
  return `${nearest.number} ${nearest.street}`;
}

/** What a map shows to have all of the places in view, each with room for its pin. */
export function viewOf(places: readonly Place[]): { readonly center: Place; readonly zoom: number } {
  const spots = places.map(spotOf);
  const [[left, right], [top, bottom]] = [ends(spots.map(([x]) => x)), ends(spots.map(([, y]) => y))];
  const scale = Math.max(0.6, (right - left) / 240, (bottom - top) / 130);
  return {
    center: placeAt([(left + right) / 2, (top + bottom) / 2 - 20 * scale]),
    zoom: Number((16 - Math.log2(scale)).toFixed(2)),
  };
}

function ends(numbers: readonly number[]): readonly [least: number, most: number] {
  return [Math.min(...numbers), Math.max(...numbers)];
}

function placeAt([x, y]: Spot): Place {
  const [worldX, worldY] = [(marketSquare[0] + x) / world, (marketSquare[1] + y) / world];
  const latitude = (Math.atan(Math.sinh(Math.PI * (1 - 2 * worldY))) * 180) / Math.PI;
  return { latitude: rounded(latitude), longitude: rounded(worldX * 360 - 180) };
}

function spotOf({ latitude, longitude }: Place): Spot {
  const worldY = (1 - Math.asinh(Math.tan((latitude * Math.PI) / 180)) / Math.PI) / 2;
  return [((longitude + 180) / 360) * world - marketSquare[0], worldY * world - marketSquare[1]];
}

/** To a tenth of a metre. */
function rounded(degrees: number): number {
  return Number(degrees.toFixed(6));
}
