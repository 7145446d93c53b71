/*
 * Gives default styling for a map pin and for the map's controls, route line and location radius.
 * The two records are independent and are built from factory calls, with icons given as a glyph
 * name beside its font family.
 */
import { real, text } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import {
  alignment,
  buttonIconType,
  iconButtonSize,
  iconButtonVariant,
  iconFontFamily,
  iconSize,
} from '../enumerations';
import { border, color, space } from '../tokens';
import { lazyStyleRecord } from '../values';

/**
 * The outer circle and the marker share a width of 38, so enlarge both together. The marker is 48
 * high, which leaves 48 - 38 = 10 beyond the circle.
 */
export const MapsPinStyle = lazyStyleRecord('PMapsPinStyle', () => ({
  pinColor: color('qx-custom-icon-label-primary'),
  innerCircleColor: color('qx-custom-surface-color'),
  iconColor: color('qx-custom-icon-label-primary'),
  iconSize: iconSize('medium'),
  outerCircleSize: real(38),
  iconName: text('truck'),
  iconFontFamily: iconFontFamily('PavoIcons'),
  markerHeight: real(48),
  markerWidth: real(38),
}));
export type MapsPinStyle = RecordOf<typeof MapsPinStyle>;

/**
 * Route and radius colours come in light and dark pairs, so a new map theme needs both.
 * locationRadius and locationRadiusInMeters are separate numbers, 50 and 500, and neither is
 * computed from the other.
 */
export const MapsStyle = lazyStyleRecord('PMapsStyle', () => ({
  centerIconName: text('crosshair'),
  centerIconFontFamily: iconFontFamily('PavoIcons'),
  centerButtonSize: iconButtonSize('large'),
  centerButtonVariant: iconButtonVariant('secondary'),
  lightPolylineColor: color('qx-color-interface-label-primary'),
  darkPolylineColor: color('qx-color-interface-foreground-label-primary'),
  polylineWidth: border('qx-border-thin'),
  locationRadius: real(50),
  locationRadiusInMeters: real(500),
  lightRadiusColor: color('qx-color-interface-surface-secondary'),
  darkRadiusColor: color('qx-color-interface-foreground-label-secondary'),
  centerSpacing: space('qx-space-8'),
  confirmButtonHeight: real(48),
  confirmButtonAlignment: alignment('bottomCenter'),
  confirmButtonIconName: text('check'),
  confirmButtonIconPosition: buttonIconType('trailing'),
  centerPinHeight: real(100),
  centerPinWidth: real(100),
  centePinAssetPath: text(''),
  centerAPinssetPackageName: text(''),
}));
export type MapsStyle = RecordOf<typeof MapsStyle>;
