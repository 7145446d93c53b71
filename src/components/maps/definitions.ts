import { iconFontFamily, lightOrDark, onOff } from '../../design/enumerations';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { listOf, mapOf, oneOf, required, text } from '../../records/kinds';
import { nested, record } from '../../records/record';

export const GoogleMapsProviderConfig = record('GoogleMapsProviderConfig', {
  cloudMapId: bound.text(),
  tiltGesturesEnabled: bound.truth(true),
  zoomGesturesEnabled: bound.truth(true),
  rotateGesturesEnabled: bound.truth(true),
  scrollGesturesEnabled: bound.truth(true),
});

export const GeneralMapsProviderConfig = record('GeneralMapsProviderConfig', {
  urlTemplate: bound.text(''),
  darkModeUrlTemplate: bound.text(''),
  headers: mapOf(text)(),
  subdomains: listOf(text)([]),
  gestures: bound.texts(['pinchZoom', 'pinchMove', 'doubleTapZoom', 'drag']),
});

export const MapsPoint = record('MapsPoint', {
  latitude: required(bound.real()),
  longitude: required(bound.real()),
});

export const MapsPinAsset = record('MapsPinAsset', {
  path: required(bound.text()),
  packageName: bound.text(),
  height: bound.integer(),
  width: bound.integer(),
});

export const PavoMapsPinStyleOverrides = record('PavoMapsPinStyleOverrides', {
  pinColor: bound.oneOf(color)(),
  innerCircleColor: bound.oneOf(color)(),
  iconColor: bound.oneOf(color)(),
  iconName: bound.text(),
  iconFontFamily: bound.oneOf(iconFontFamily)(),
  markerHeight: bound.real(),
  markerWidth: bound.real(),
  assetPath: bound.text(),
  assetPackageName: bound.text(),
});

export const MapsPin = record('MapsPin', {
  point: required(nested(MapsPoint)()),
  asset: nested(MapsPinAsset)(),
  styleOverrides: nested(PavoMapsPinStyleOverrides)(),
});

export const MapsPolyline = record('MapsPolyline', {
  points: required(listOf(MapsPoint)()),
});

export const MapsStyleOverrides = record('MapsStyleOverrides', {
  locationRadius: bound.real(),
  confirmIconName: bound.text(),
});

export const MapsDefinition = record('MapsDefinition', {
  ...header,
  provider: bound.oneOf(oneOf(['general', 'google']))('general'),
  googleMapsProviderConfig: nested(GoogleMapsProviderConfig)(GoogleMapsProviderConfig.defaults),
  generalMapsProviderConfig: nested(GeneralMapsProviderConfig)(GeneralMapsProviderConfig.defaults),
  center: required(bound.map()),
  pins: listOf(MapsPin)([]),
  zoom: bound.real(13),
  minZoom: bound.real(),
  maxZoom: bound.real(),
  locationRadius: bound.oneOf(onOff)('off'),
  route: bound.oneOf(onOff)('off'),
  pinPoint: bound.oneOf(onOff)('on'),
  theme: bound.oneOf(lightOrDark)('light'),
  aspectRatio: bound.oneOf(oneOf(['square', 'rectangle1', 'rectangle2', 'rectangle3', 'rectangle6']))('square'),
  polylines: listOf(MapsPolyline)([]),
  enableCenterButton: bound.truth(true),
  semanticLabel: bound.text(),
  mapType: bound.oneOf(oneOf(['view', 'edit']))('view'),
  onPositionConfirm: action(),
  confirmButtonText: bound.text(),
  geojsonString: bound.text(),
  styleOverrides: nested(MapsStyleOverrides)(),
  centerPinStylesOverrides: nested(PavoMapsPinStyleOverrides)(),
});
