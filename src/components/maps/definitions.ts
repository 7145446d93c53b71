import { iconFontFamily, lightOrDark, onOff } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { toMap } from '../../engine/nodes/convert';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { bindable } from '../../engine/nodes/reactive';
import { fieldKind, listOf, mapOf, oneOf, present, real, required, text } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const GoogleMapsProviderConfig = record('GoogleMapsProviderConfig', {
  /** Names a look of the map, where the app's own tiles have several. */
  cloudMapId: bound.text(),
  /** Maps in a browser can't be tilted. */
  tiltGesturesEnabled: bound.truth(true),
  zoomGesturesEnabled: bound.truth(true),
  /** Maps in a browser can't be turned. */
  rotateGesturesEnabled: bound.truth(true),
  scrollGesturesEnabled: bound.truth(true),
});

export const GeneralMapsProviderConfig = record('GeneralMapsProviderConfig', {
  /** The address of a tile, with {z}, {x} and {y} for its place, {s} for a subdomain and {r} for fine screens. */
  urlTemplate: bound.text(''),
  /** For dark maps; without it they have the tiles of light ones. */
  darkModeUrlTemplate: bound.text(''),
  /** Sent with the request for each tile. */
  headers: mapOf(text)(),
  subdomains: listOf(text)([]),
  /** Also "flingAnimation", and "rotate", which a browser can't do. */
  gestures: bound.texts(['pinchZoom', 'pinchMove', 'doubleTapZoom', 'drag']),
});

export const MapsCenter = record('MapsCenter', { latitude: real(0), longitude: real(0) });
const center = bindable(fieldKind({ ...MapsCenter, read: (value, report) => MapsCenter.read(toMap(value), report) }));

const MapsPoint = record('MapsPoint', {
  latitude: required(bound.real()),
  longitude: required(bound.real()),
});

const MapsPinAsset = record('MapsPinAsset', {
  path: required(bound.text()),
  packageName: bound.text(),
  height: bound.integer(),
  width: bound.integer(),
});

/** What one pin has other than the theme's pins. */
const PavoMapsPinStyleOverrides = record('PavoMapsPinStyleOverrides', {
  pinColor: bound.oneOf(color)(),
  innerCircleColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  markerHeight: bound.real(),
  markerWidth: bound.real(),
  /** A picture for the pin of the provider "google" that marks the chosen place. */
  assetPath: bound.text(),
  assetPackageName: bound.text(),
});

export const MapsPin = record('MapsPin', {
  point: required(nested(MapsPoint)()),
  semanticLabel: bound.text(),
  /** A picture in place of the pin; its lower edge is on the point. */
  asset: nested(MapsPinAsset)(),
  styleOverrides: nested(PavoMapsPinStyleOverrides)(),
});

const MapsPolyline = record('MapsPolyline', {
  points: required(listOf(MapsPoint)()),
});

const MapsStyleOverrides = record('MapsStyleOverrides', {
  /** In pixels of the screen. Circles of the provider "google" have the theme's radius in metres. */
  locationRadius: bound.real(),
  confirmIconName: bound.text(),
});

export const MapsDefinition = record('MapsDefinition', {
  ...header,
  /** "general" shows the tiles of its configuration, "google" the app's own map. */
  provider: bound.oneOf(oneOf(['general', 'google']))('general'),
  googleMapsProviderConfig: nested(GoogleMapsProviderConfig)(GoogleMapsProviderConfig.defaults),
  generalMapsProviderConfig: nested(GeneralMapsProviderConfig)(GeneralMapsProviderConfig.defaults),
  /** The first pin when not given. */
  center: present(center()),
  pins: listOf(MapsPin)([]),
  zoom: bound.real(13),
  minZoom: bound.real(),
  maxZoom: bound.real(),
  /** Circles around the pins. */
  locationRadius: bound.oneOf(onOff)('off'),
  /** The lines. */
  route: bound.oneOf(onOff)('off'),
  /** The pins. */
  pinPoint: bound.oneOf(onOff)('on'),
  /** Of tiles, lines and pins together; without it they follow the app. */
  theme: bound.oneOf(lightOrDark)(),
  aspectRatio: bound.oneOf(oneOf(['square', 'rectangle1', 'rectangle2', 'rectangle3', 'rectangle6']))('square'),
  polylines: listOf(MapsPolyline)([]),
  /** A button that shows all pins, or in edit mode goes back to the center. */
  enableCenterButton: bound.truth(true),
  semanticLabel: bound.text(),
  /** "edit" lets the shopper choose a place, by moving the map below a pin. */
  mapType: bound.oneOf(oneOf(['view', 'edit']))('view'),
  /** Gets "latitude" and "longitude" of the chosen place. Its button waits until there is a map to see. */
  onPositionConfirm: action(),
  confirmButtonText: bound.text(),
  /**
   * Points, lines and polygons in place of "pins" and "polylines". Points may have the "asset" and "styleOverrides" of
   * a pin, and a "name".
   */
  geojsonString: bound.name(),
  styleOverrides: nested(MapsStyleOverrides)(),
  centerPinStylesOverrides: nested(PavoMapsPinStyleOverrides)(),
});
