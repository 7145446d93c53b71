import type { ServerResponse } from 'node:http';
import { gzipSync } from 'node:zlib';
import {
  areaBetweenStreets,
  bendStreetPoint,
  houses,
  type MapLine,
  type MapPoint,
  marketSquare,
  park,
  river,
  type Street,
  signs,
  streets,
} from './town.ts';

/** The width and height of a tile in pixels. */
const tileSize = 256;
const maxZoom = 22;

/** GET /api/map/light/15/13653/12012.svg: a map tile in a color scheme, by zoom level, column and row. */
export function drawAndSendMapTile(path: string, response: ServerResponse): void {
  const [, colorScheme = '', ...numbers] = /(light|dark)\/(\d+)\/(\d+)\/(\d+)\.svg$/.exec(path) ?? [];
  const [zoom = 0, column = 0, row = 0] = numbers.map(Number);
  if (!isColorScheme(colorScheme) || zoom > maxZoom) return void response.writeHead(404).end();
  response.writeHead(200, {
    'content-type': 'image/svg+xml',
    'content-encoding': 'gzip',
    'cache-control': 'public, max-age=86400',
  });
  response.end(gzipSync(drawTile(colorScheme, zoom, column, row)));
}

const mapColors = {
  light: {
    sea: '#aed7e8',
    shore: '#f3e7c3',
    land: '#e9eedb',
    wood: '#cbe2bb',
    town: '#f3f0ea',
    house: '#e3ddd3',
    houseEdge: '#d5cdc0',
    street: '#ffffff',
    streetEdge: '#d9d2c6',
    main: '#ffe7a3',
    mainEdge: '#e3c877',
    text: '#5f584d',
    waterText: '#3c7f9f',
    greenText: '#4d7a3d',
  },
  dark: {
    sea: '#13202e',
    shore: '#2f3236',
    land: '#232b2c',
    wood: '#1f352c',
    town: '#262b34',
    house: '#303743',
    houseEdge: '#3a4250',
    street: '#434c5b',
    streetEdge: '#1f242c',
    main: '#6a6450',
    mainEdge: '#24262a',
    text: '#c3cad6',
    waterText: '#6fa3c4',
    greenText: '#86b490',
  },
} as const;

type MapColors = (typeof mapColors)[keyof typeof mapColors];

function isColorScheme(name: string): name is keyof typeof mapColors {
  return Object.hasOwn(mapColors, name);
}

function drawTile(colorScheme: keyof typeof mapColors, zoom: number, column: number, row: number): string {
  const colors = mapColors[colorScheme];
  // The town's coordinates are pixels at zoom level 16. Each zoom level doubles the size of the map.
  const scale = 2 ** (16 - zoom);
  const size = tileSize * scale;
  const left = column * size - marketSquare[0];
  const top = row * size - marketSquare[1];
  // Labels and wide streets extend beyond their own line, so lines close to the tile are drawn, too.
  const margin = 80 * scale;
  const visibleArea = { left: left - margin, top: top - margin, size: size + 2 * margin };
  const isNear = (line: MapLine) => mayCross(line, visibleArea);
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" width="${tileSize}" height="${tileSize}" viewBox="${left} ${top} ${size} ${size}">`,
    `<rect x="${left}" y="${top}" width="${size}" height="${size}" fill="${colors.sea}"/>`,
    isNear(coast) ? drawIsland({ colors, scale, zoom, isNear }) : '',
    '</svg>',
  ].join('');
}

interface Square {
  readonly left: number;
  readonly top: number;
  readonly size: number;
}

/** Whether the rectangle around a line overlaps a square. */
function mayCross(line: MapLine, { left, top, size }: Square): boolean {
  const xs = line.map(([x]) => x);
  const ys = line.map(([, y]) => y);
  const overlapsHorizontally = Math.max(...xs) > left && Math.min(...xs) < left + size;
  const overlapsVertically = Math.max(...ys) > top && Math.min(...ys) < top + size;
  return overlapsHorizontally && overlapsVertically;
}

interface Drawing {
  readonly colors: MapColors;
  /**
   * How long one pixel of the tile is in the town's coordinates. A text with the size `12 * scale` is 12 pixels high.
   */
  readonly scale: number;
  readonly zoom: number;
  readonly isNear: (line: MapLine) => boolean;
}

/** Draws the island in layers, from the coast up to the labels. Later shapes cover earlier ones. */
function drawIsland(drawing: Drawing): string {
  const { colors, scale, zoom, isNear } = drawing;
  const sideStreets = streets.filter(({ line, isMain }) => !isMain && isNear(line));
  const mainRoads = [...streets.filter(({ isMain }) => isMain), ...countryRoads].filter(({ line }) => isNear(line));
  // At low zoom levels, details that would be too small are left out.
  const fromZoom = (minZoom: number, layer: string) => (zoom >= minZoom ? layer : '');
  // Roads become narrower at low zoom levels, but keep a minimum width in pixels of the screen.
  const roadWidth = (width: number, minPixels: number) => Math.max(width, minPixels * scale);
  return [
    drawArea(coast, colors.land, { stroke: colors.shore, 'stroke-width': 14 }),
    ...woods.map((wood) => drawArea(wood, colors.wood)),
    fromZoom(12, drawArea(townArea, colors.town)),
    fromZoom(15, drawHouses(drawing)),
    fromZoom(14, drawRoads(sideStreets, colors.streetEdge, roadWidth(9, 3))),
    fromZoom(13, drawRoads(sideStreets, colors.street, roadWidth(7, 1.5))),
    drawArea(park, colors.wood),
    drawArea(pond, colors.sea),
    ...piers.map((pier) => drawLine(pier, colors.town, 12)),
    drawLine(river, colors.sea, 26),
    drawRoads(mainRoads, colors.mainEdge, roadWidth(14, 4)),
    drawRoads(mainRoads, colors.main, roadWidth(11, 2.5)),
    ...drawLabels(drawing),
  ].join('');
}

const townArea = areaBetweenStreets('West Row', 'Lighthouse Road', 'Orchard Road', 'Quay Road', -38);
const coast = smoothOutline([
  [-1330, -150],
  [-1240, -560],
  [-930, -930],
  [-480, -1130],
  [40, -1040],
  [460, -1130],
  [880, -880],
  [1080, -480],
  [1280, -60],
  [1010, 240],
  [760, 440],
  [560, 470],
  [450, 385],
  [330, 345],
  [60, 322],
  [-170, 290],
  [-260, 330],
  [-330, 470],
  [-620, 560],
  [-900, 460],
  [-1140, 230],
]);
const woods = [
  smoothOutline([
    [-1100, -420],
    [-820, -820],
    [-520, -960],
    [-440, -760],
    [-640, -600],
    [-840, -420],
    [-1000, -240],
  ]),
  smoothOutline([
    [320, -940],
    [520, -1000],
    [800, -780],
    [900, -560],
    [720, -520],
    [520, -620],
  ]),
  smoothOutline([
    [-900, 160],
    [-760, 380],
    [-620, 460],
    [-840, 400],
    [-1030, 180],
  ]),
];
const pond = smoothOutline([
  [180, -205],
  [230, -225],
  [262, -200],
  [240, -170],
  [196, -172],
]);
const piers: readonly MapLine[] = [40, 130, 220].map((x) => [
  bendStreetPoint([x, 290]),
  [bendStreetPoint([x, 290])[0] + 10, 470],
]);
const countryRoads: readonly Street[] = [
  smoothRoad([bendStreetPoint([-650, 0]), [-860, -60], [-1060, -120], [-1230, -110]]),
  smoothRoad([bendStreetPoint([440, 0]), [680, 40], [880, 10], [1180, -40]]),
  smoothRoad([bendStreetPoint([0, -390]), [-20, -620], [60, -800], [40, -980]]),
].map((line) => ({ name: '', line, isMain: true }));

/** Returns a smooth closed curve through all corners. */
function smoothOutline(corners: MapLine): MapLine {
  return smoothBetweenEnds([...corners.slice(-1), ...corners, ...corners.slice(0, 2)]);
}

/** Returns a smooth curve from the first to the last corner. */
function smoothRoad(corners: MapLine): MapLine {
  return smoothBetweenEnds([...corners.slice(0, 1), ...corners, ...corners.slice(-1)]);
}

/**
 * Returns a smooth curve with eight points per segment. The curve begins at the second point and ends at the last but
 * one. The first and the last point only determine its direction at both ends.
 */
function smoothBetweenEnds(points: MapLine): MapLine {
  return points.slice(3).flatMap((_, index) => {
    const neighbours = points.slice(index, index + 4) as [MapPoint, MapPoint, MapPoint, MapPoint];
    return Array.from({ length: 8 }, (_, step) => interpolate(neighbours, (step + 1) / 8));
  });
}

/** Returns a point on the Catmull-Rom curve between the points `b` and `c`. `t` runs from 0 to 1. */
function interpolate([a, b, c, d]: readonly [MapPoint, MapPoint, MapPoint, MapPoint], t: number): MapPoint {
  const valueOnAxis = (axis: 0 | 1) =>
    0.5 *
    (2 * b[axis] +
      (c[axis] - a[axis]) * t +
      (2 * a[axis] - 5 * b[axis] + 4 * c[axis] - d[axis]) * t ** 2 +
      (3 * b[axis] - a[axis] - 3 * c[axis] + d[axis]) * t ** 3);
  return [valueOnAxis(0), valueOnAxis(1)];
}

/** The names of places, with the zoom levels at which they are visible. */
const placeNames = [
  { text: 'Port Linden', spot: [-80, 60], from: 0, to: 13, size: 15, color: 'text' },
  { text: 'Lime Park', spot: [232, -112], from: 14, to: maxZoom, size: 12, color: 'greenText' },
  { text: 'North Wood', spot: [-760, -620], from: 12, to: maxZoom, size: 12, color: 'greenText' },
  { text: 'Signal Hill', spot: [640, -740], from: 12, to: maxZoom, size: 12, color: 'greenText' },
  { text: 'Linden Harbour', spot: [120, 530], from: 13, to: maxZoom, size: 12, color: 'waterText' },
  { text: 'Seal Sound', spot: [-200, 900], from: 11, to: maxZoom, size: 13, color: 'waterText' },
] as const;

/** Draws the names of streets and places. They have the same size at each zoom level. */
function drawLabels(drawing: Drawing): readonly string[] {
  const font = `font-family="Roboto, 'Work Sans', sans-serif" font-weight="500" text-anchor="middle"`;
  // An outline in the map's background color keeps the names readable where they cross streets.
  const outline = `paint-order="stroke" stroke-linejoin="round" stroke-width="${3 * drawing.scale}"`;
  return [`<g ${font} ${outline}>`, ...drawStreetNames(drawing), ...drawPlaceNames(drawing), '</g>'];
}

/** From zoom level 15 on, there is space for the names of main streets, and from 16 on for those of all streets. */
function drawStreetNames({ colors, scale, zoom, isNear }: Drawing): readonly string[] {
  const hasSpaceFor = (isMainStreet: boolean) => zoom >= (isMainStreet ? 15 : 16);
  return signs
    .filter(({ spot, isMain }) => hasSpaceFor(isMain) && isNear([spot]))
    .map(({ name, spot, angle }) => {
      const position = `transform="translate(${spot.join()}) rotate(${angle})" dy="0.35em"`;
      return `<text ${position} font-size="${10.5 * scale}" fill="${colors.text}" stroke="${colors.street}">${name}</text>`;
    });
}

function drawPlaceNames({ colors, scale, zoom }: Drawing): readonly string[] {
  return placeNames
    .filter(({ from, to }) => zoom >= from && zoom <= to)
    .map(({ text, spot: [x, y], size, color }) => {
      const paint = `fill="${colors[color]}" stroke="${colors.town}" stroke-opacity="0.5"`;
      return `<text x="${x}" y="${y}" font-size="${size * scale}" ${paint}>${text}</text>`;
    });
}

function drawHouses({ colors, scale, isNear }: Drawing): string {
  const path = houses.filter(isNear).map(toClosedPathData).join('');
  return `<path d="${path}" fill="${colors.house}" stroke="${colors.houseEdge}" stroke-width="${scale / 2}"/>`;
}

function drawRoads(roads: readonly Street[], color: string, width: number): string {
  const path = roads.map(({ line }) => `M${toPathData(line)}`).join('');
  return `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
}

function drawLine(line: MapLine, color: string, width: number): string {
  return `<path d="M${toPathData(line)}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
}

function drawArea(line: MapLine, color: string, more: Readonly<Record<string, string | number>> = {}): string {
  const attributes = Object.entries(more).map(([name, value]) => ` ${name}="${value}"`);
  return `<path d="${toClosedPathData(line)}" fill="${color}"${attributes.join('')}/>`;
}

function toClosedPathData(line: MapLine): string {
  return `M${toPathData(line)}Z`;
}

function toPathData(line: MapLine): string {
  return line.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L');
}
