import { fitMapToPositions, routeFromShopTo, shopPosition } from '../../../../sample-backend/map/town';
import { type Examples, node } from '../../../../sample-backend/nodes';

export const about =
  'A map with pins and lines. To scroll the page, shoppers swipe up or down; to move the map, they swipe sideways or use two fingers.';

const tiles = {
  urlTemplate: '/api/map/light/{z}/{x}/{y}.svg',
  darkModeUrlTemplate: '/api/map/dark/{z}/{x}/{y}.svg',
};
const way = routeFromShopTo('12 Harbour Street');
const rest = way.slice(3);
const [courier, house] = [rest[0], rest.at(-1)];
const { center, zoom } = fitMapToPositions(way);

const map = (parameters: object, key: string) =>
  node('maps', { generalMapsProviderConfig: tiles, center, zoom: 14.7, ...parameters }, key);

const pins = [
  { point: shopPosition, styleOverrides: { iconName: 'store' } },
  { point: house, styleOverrides: { iconName: 'home', pinColor: 'qx-color-semantic-success-text' } },
];

const features = (...given: readonly (readonly [type: string, coordinates: unknown, properties?: object])[]) =>
  JSON.stringify({
    type: 'FeatureCollection',
    features: given.map(([type, coordinates, properties = {}]) => ({
      type: 'Feature',
      properties,
      geometry: { type, coordinates },
    })),
  });
const corner = (east: number, south: number) => [shopPosition.longitude + east, shopPosition.latitude - south];

export const examples: Examples = {
  'The route of a delivery': map(
    {
      semanticLabel: 'The way of your order',
      aspectRatio: 'rectangle1',
      zoom,
      pins: [{ point: courier }, ...pins.slice(1)],
      polylines: [{ points: rest }],
      route: 'on',
    },
    'way',
  ),
  'Selecting a position': map(
    {
      semanticLabel: 'Where shall we deliver?',
      mapType: 'edit',
      zoom: 16,
      centerPinStylesOverrides: { iconName: 'home' },
      confirmButtonText: 'Deliver here',
      onPositionConfirm: { type: 'post', url: '/api/place' },
    },
    'choice',
  ),
  'Circles around the pins': map(
    {
      semanticLabel: 'Two shops',
      aspectRatio: 'rectangle2',
      pins,
      locationRadius: 'on',
      styleOverrides: { locationRadius: 40 },
      enableCenterButton: false,
    },
    'circles',
  ),
  'Always dark': map({ semanticLabel: 'The harbour at night', aspectRatio: 'rectangle2', theme: 'dark', pins }, 'dark'),
  'Points, lines and areas from a GeoJSON string': map(
    {
      semanticLabel: 'Where we deliver within 20 minutes',
      aspectRatio: 'rectangle1',
      route: 'on',
      geojsonString: features(
        ['Polygon', [[corner(-0.003, -0.003), corner(0.005, -0.004), corner(0.006, 0.002), corner(-0.004, 0.003)]]],
        ['LineString', [corner(0, 0), corner(0.0028, 0.0004)]],
        ['Point', corner(0, 0), { name: 'Our shop', styleOverrides: { iconName: 'store' } }],
        ['Point', corner(0.0028, 0.0004), { name: 'Lockers', styleOverrides: { iconName: 'package' } }],
      ),
    },
    'areas',
  ),
  'An image as a pin': map(
    {
      semanticLabel: 'A place with a picture',
      aspectRatio: 'rectangle2',
      pins: [
        {
          point: house,
          asset: {
            path: 'assets/maps/pinpoint_without_icon.png',
            packageName: 'trelliq_zuvo',
            width: 100,
            height: 100,
          },
        },
      ],
    },
    'picture',
  ),
  "The app's own map": node(
    'maps',
    {
      provider: 'google',
      semanticLabel: 'Around the shop',
      center: shopPosition,
      zoom: 14,
      pins,
      locationRadius: 'on',
      polylines: [{ points: way }],
      route: 'on',
    },
    'own',
  ),
};
