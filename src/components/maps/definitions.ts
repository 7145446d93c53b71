import { iconFontFamily, lightOrDark, onOff } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { readMapOrJsonOrThrow } from '../../engine/nodes/convert';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { bindable } from '../../engine/nodes/reactiveValue';
import { listOf, mapOf, oneOf, real, required, requiredOrNull, text, withFieldFactory } from '../../records/codecs';
import { nested, record } from '../../records/record';

/** Settings for the provider "google". */
export const GoogleMapsProviderConfig = record('GoogleMapsProviderConfig', {
  /** The ID of the map style to use, if the app's map tiles come in several styles. */
  cloudMapId: bound.text(),
  /** Has no effect: maps in a browser can't be tilted. */
  tiltGesturesEnabled: bound.boolean(true),
  /** Whether shoppers can zoom the map. */
  zoomGesturesEnabled: bound.boolean(true),
  /** Has no effect: maps in a browser can't be rotated. */
  rotateGesturesEnabled: bound.boolean(true),
  /** Whether shoppers can move the map. */
  scrollGesturesEnabled: bound.boolean(true),
});

/** Settings for the provider "general". */
export const GeneralMapsProviderConfig = record('GeneralMapsProviderConfig', {
  /**
   * The URL of the map tiles, such as "https://tiles.example/{z}/{x}/{y}.png". {s} stands for one of the `subdomains`,
   * and {r} for "@2x" on high-resolution screens.
   */
  urlTemplate: bound.text(''),
  /** The URL of the map tiles in dark mode. Default: `urlTemplate`. */
  darkModeUrlTemplate: bound.text(''),
  /** HTTP headers to send with the request for each tile. */
  headers: mapOf(text)(),
  /** The values for {s} in the URL. */
  subdomains: listOf(text)([]),
  /**
   * The gestures that work on the map. You can add "flingAnimation" to the default ones: the map then keeps moving for
   * a moment after a swipe. "rotate" has no effect.
   */
  gestures: bound.texts(['pinchZoom', 'pinchMove', 'doubleTapZoom', 'drag']),
});

/** The point in the middle of the map. */
export const MapsCenter = record('MapsCenter', {
  /** In degrees. */
  latitude: real(0),
  /** In degrees. */
  longitude: real(0),
});
const center = bindable(
  withFieldFactory({
    ...MapsCenter,
    read: (value, report) => MapsCenter.read(readMapOrJsonOrThrow(value), report),
  }),
);

/** A point on the map. */
const MapsPoint = record('MapsPoint', {
  /** In degrees. */
  latitude: required(bound.real()),
  /** In degrees. */
  longitude: required(bound.real()),
});

/** An image that is part of the app. */
const MapsPinAsset = record('MapsPinAsset', {
  /** The path of the image. */
  path: required(bound.text()),
  /** The package that contains the image. */
  packageName: bound.text(),
  /** In pixels. */
  height: bound.integer(),
  /** In pixels. */
  width: bound.integer(),
});

/** The style of one pin. */
const PavoMapsPinStyleOverrides = record('PavoMapsPinStyleOverrides', {
  pinColor: bound.oneOf(color)(),
  /** The colour behind the icon. */
  innerCircleColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  /** The icon in the pin. */
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  /** In pixels. */
  markerHeight: bound.real(),
  /** In pixels. */
  markerWidth: bound.real(),
  /**
   * The path of an image to use instead of the pin. Only works for the pin of the selected position, with the provider
   * "google".
   */
  assetPath: bound.text(),
  /** The package that contains the image of `assetPath`. */
  assetPackageName: bound.text(),
});

/** A pin on the map. */
export const MapsPin = record('MapsPin', {
  /** The position of the pin. */
  point: required(nested(MapsPoint)()),
  /** The text for screen readers. */
  semanticLabel: bound.text(),
  /** An image to show instead of the pin. The middle of the image's lower edge is at the position of the pin. */
  asset: nested(MapsPinAsset)(),
  styleOverrides: nested(PavoMapsPinStyleOverrides)(),
});

/** A line on the map, such as the route of a delivery. */
const MapsPolyline = record('MapsPolyline', {
  /** The points that the line connects. */
  points: required(listOf(MapsPoint)()),
});

const MapsStyleOverrides = record('MapsStyleOverrides', {
  /** The radius of the circles around the pins, in pixels. Has no effect with the provider "google". */
  locationRadius: bound.real(),
  /** The icon of the confirm button. */
  confirmIconName: bound.text(),
});

export const MapsDefinition = record('MapsDefinition', {
  ...header,
  /**
   * "general" loads the map tiles from the server whose URL is in `generalMapsProviderConfig`. "google" uses the map
   * that is built into the app, and needs no URL.
   */
  provider: bound.oneOf(oneOf(['general', 'google']))('general'),
  /** Settings for the provider "google". */
  googleMapsProviderConfig: nested(GoogleMapsProviderConfig)(GoogleMapsProviderConfig.defaults),
  /** Settings for the provider "general". */
  generalMapsProviderConfig: nested(GeneralMapsProviderConfig)(GeneralMapsProviderConfig.defaults),
  /** The point in the middle of the map. If null, the first pin is in the middle. */
  center: requiredOrNull(center()),
  /** The pins on the map. */
  pins: listOf(MapsPin)([]),
  /** The initial zoom level. Higher numbers show more details; 18 shows single houses. */
  zoom: bound.real(13),
  /** The lowest zoom level that shoppers can set. */
  minZoom: bound.real(),
  /** The highest zoom level that shoppers can set. Default: 18. */
  maxZoom: bound.real(),
  /** Shows a circle around each pin. */
  locationRadius: bound.oneOf(onOff)('off'),
  /** Shows the lines. */
  route: bound.oneOf(onOff)('off'),
  /** Shows the pins. */
  pinPoint: bound.oneOf(onOff)('on'),
  /** Whether the map is light or dark. Default: like the rest of the app. */
  theme: bound.oneOf(lightOrDark)(),
  /** The ratio of width to height: "rectangle1" is 4:3, "rectangle2" 16:9, "rectangle3" 8:3, and "rectangle6" 9:16. */
  aspectRatio: bound.oneOf(oneOf(['square', 'rectangle1', 'rectangle2', 'rectangle3', 'rectangle6']))('square'),
  /** Lines on the map. The lines are only shown if `route` is "on". */
  polylines: listOf(MapsPolyline)([]),
  /**
   * Shows a button that moves the map so that all pins can be seen. In the map type "edit", the button moves the map
   * back to `center`.
   */
  enableCenterButton: bound.boolean(true),
  /** The name of the map for screen readers. */
  semanticLabel: bound.text(),
  /** With "edit", shoppers select a position: they move the map until the pin in the middle is at the right place. */
  mapType: bound.oneOf(oneOf(['view', 'edit']))('view'),
  /**
   * The action that runs when the selected position is confirmed. The backend receives `latitude` and `longitude`. The
   * confirm button is disabled until the map has loaded.
   */
  onPositionConfirm: action(),
  /** The text of the confirm button, in the map type "edit". */
  confirmButtonText: bound.text(),
  /**
   * Points, lines and areas as a GeoJSON string. If set, `pins` and `polylines` are ignored. The `properties` of a
   * GeoJSON point can contain `name`, which is the text for screen readers, and the `asset` and `styleOverrides` of a
   * pin.
   */
  geojsonString: bound.name(),
  styleOverrides: nested(MapsStyleOverrides)(),
  /** The style of the pin in the middle, in the map type "edit". */
  centerPinStylesOverrides: nested(PavoMapsPinStyleOverrides)(),
});
