import type { MapsStyle } from '../../design/styles/maps';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { readBuildSettings } from '../../platform/buildSettings';
import type { RecordOf } from '../../records/record';
import type { GeneralMapsProviderConfig, GoogleMapsProviderConfig, MapsDefinition } from './definitions';
import type { Pin } from './parseGeoJson';

export interface TileSource {
  /**
   * The URL of the tiles. `{z}`, `{x}` and `{y}` are the zoom level and the position of a tile, `{s}` is one of the
   * subdomains, and `{r}` is "@2x" on high-resolution screens.
   */
  readonly urlTemplate: string;
  readonly subdomains: readonly string[];
  /** The HTTP headers of the tile requests. They can contain an access key, so they must never be logged. */
  readonly headers: Readonly<Record<string, string>> | undefined;
}

export interface Gestures {
  readonly drag: boolean;
  /** Whether the map keeps moving for a moment after a swipe. */
  readonly fling: boolean;
  readonly doubleTap: boolean;
  readonly pinch: boolean;
  /** Whether two fingers can also move the map while they zoom it. */
  readonly pinchMove: boolean;
}

/**
 * The settings in which the two map providers differ. "general" can use map tiles from any server, "google" always uses
 * the tiles that are configured for the whole app. Both maps are drawn with the same library.
 */
export interface MapSettings {
  readonly tiles: TileSource;
  readonly gestures: Gestures;
  /** The radius of the circles around the pins, in pixels on the screen or in metres on the ground. */
  readonly radius: { readonly pixels: number } | { readonly metres: number };
  readonly line: {
    readonly width: MapsStyle['polylineWidth'] | number;
    readonly ends: 'round' | 'butt';
    readonly isAbovePins: boolean;
  };
  /** The space around the pins when the map zooms out to show all pins, as a multiple of the theme's spacing. */
  readonly pinMarginFactor: number;
  /** The pin in the middle of the map with which shoppers select a position. */
  readonly pickerPin: Omit<Pin, 'point'>;
}

type Mode = 'light' | 'dark';
type Properties = Resolved<RecordOf<typeof MapsDefinition>>;

export function getSettingsOfMapProvider(properties: Properties, style: MapsStyle, mode: Mode): MapSettings {
  const { provider, generalMapsProviderConfig: general, googleMapsProviderConfig: google } = properties;
  return provider === 'google'
    ? googleMapSettings(google, properties, style, mode)
    : generalMapSettings(general, properties, style, mode);
}

function generalMapSettings(
  config: Resolved<RecordOf<typeof GeneralMapsProviderConfig>>,
  { styleOverrides, centerPinStylesOverrides }: Properties,
  style: MapsStyle,
  mode: Mode,
): MapSettings {
  const allows = (gesture: string) => config.gestures.includes(gesture);
  return {
    tiles: {
      urlTemplate: (mode === 'dark' && config.darkModeUrlTemplate) || config.urlTemplate,
      subdomains: config.subdomains,
      headers: config.headers && Object.keys(config.headers).length > 0 ? config.headers : undefined,
    },
    gestures: {
      drag: allows('drag'),
      fling: allows('flingAnimation'),
      doubleTap: allows('doubleTapZoom'),
      pinch: allows('pinchZoom'),
      pinchMove: allows('pinchMove'),
    },
    radius: { pixels: styleOverrides?.locationRadius ?? style.locationRadius },
    line: { width: style.polylineWidth, ends: 'round', isAbovePins: true },
    pinMarginFactor: 1,
    pickerPin: { asset: undefined, semanticLabel: undefined, styleOverrides: centerPinStylesOverrides },
  };
}

function googleMapSettings(
  config: Resolved<RecordOf<typeof GoogleMapsProviderConfig>>,
  { centerPinStylesOverrides: overrides }: Properties,
  style: MapsStyle,
  mode: Mode,
): MapSettings {
  const { scrollGesturesEnabled: drag, zoomGesturesEnabled: zoom } = config;
  const path = overrides?.assetPath ?? style.centePinAssetPath;
  return {
    tiles: {
      urlTemplate: readBuildSettings()
        .mapTileUrl.replace('{look}', mode)
        .replace('{map}', encodeURIComponent(config.cloudMapId ?? '')),
      subdomains: [],
      headers: undefined,
    },
    gestures: { drag, fling: drag, doubleTap: zoom, pinch: zoom, pinchMove: drag },
    radius: { metres: style.locationRadiusInMeters },
    line: { width: 2, ends: 'butt', isAbovePins: false },
    pinMarginFactor: 2,
    pickerPin: {
      semanticLabel: undefined,
      styleOverrides: overrides,
      asset: path
        ? {
            path,
            packageName: overrides?.assetPackageName ?? style.centerAPinssetPackageName,
            height: Math.trunc(overrides?.markerHeight ?? style.centerPinHeight),
            width: Math.trunc(overrides?.markerWidth ?? style.centerPinWidth),
          }
        : undefined,
    },
  };
}
