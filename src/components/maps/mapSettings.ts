import type { MapsStyle } from '../../design/styles/maps';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { buildSettings } from '../../platform/buildSettings';
import type { RecordOf } from '../../records/record';
import type { GeneralMapsProviderConfig, GoogleMapsProviderConfig, MapsDefinition } from './definitions';
import type { Pin } from './parseGeoJson';

export interface TileSource {
  /** With {z}, {x} and {y} for the tile's place, {s} for a subdomain and {r} for fine screens. */
  readonly urlTemplate: string;
  readonly subdomains: readonly string[];
  /** They may let in whoever has them: never to be logged. */
  readonly headers: Readonly<Record<string, string>> | undefined;
}

export interface Gestures {
  readonly drag: boolean;
  /** The map moves on when the finger has let go. */
  readonly fling: boolean;
  readonly doubleTap: boolean;
  readonly pinch: boolean;
  /** Two fingers also move the map that they zoom. */
  readonly pinchMove: boolean;
}

/**
 * What sets one provider apart from the other. The same library draws both: "google" means the map that the app itself
 * brings along, with the sizes and gestures that documents expect of it. Neither map can be turned or tilted.
 */
export interface MapSettings {
  readonly tiles: TileSource;
  readonly gestures: Gestures;
  /** Around each pin, in pixels of the screen or in metres on the ground. */
  readonly radius: { readonly pixels: number } | { readonly metres: number };
  readonly line: {
    readonly width: MapsStyle['polylineWidth'] | number;
    readonly ends: 'round' | 'butt';
    readonly isAbovePins: boolean;
  };
  /** Around all pins, when the shopper asks to see them: so many times the theme's spacing. */
  readonly pinMarginFactor: number;
  /** What marks the place that the shopper is choosing. */
  readonly pickerPin: Omit<Pin, 'point'>;
}

type Mode = 'light' | 'dark';
type Properties = Resolved<RecordOf<typeof MapsDefinition>>;

export function getMapSettings(properties: Properties, style: MapsStyle, mode: Mode): MapSettings {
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
  { centerPinStylesOverrides: own }: Properties,
  style: MapsStyle,
  mode: Mode,
): MapSettings {
  const { scrollGesturesEnabled: drag, zoomGesturesEnabled: zoom } = config;
  const path = own?.assetPath ?? style.centePinAssetPath;
  return {
    tiles: {
      urlTemplate: buildSettings()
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
      styleOverrides: own,
      asset: path
        ? {
            path,
            packageName: own?.assetPackageName ?? style.centerAPinssetPackageName,
            height: Math.trunc(own?.markerHeight ?? style.centerPinHeight),
            width: Math.trunc(own?.markerWidth ?? style.centerPinWidth),
          }
        : undefined,
    },
  };
}
