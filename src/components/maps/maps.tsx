import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { cssClass } from '../../design/cssClass';
import { getIconLabel } from '../../design/icons';
import { MapsStyle } from '../../design/styles/maps';
import { readCssTokenValue, ThemeModeOverride, useStyle, useThemeMode } from '../../design/ThemeScope';
import { component, type Self } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { dispatchOnlineEventToRetryRequests } from '../../platform/connectivity';
import { retryWhileCodeFailsToLoad } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { real } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { Button } from '../buttons/Button';
import { IconButton } from '../buttons/IconButton';
import { gridAlignmentStyles } from '../layout/align';
import layout from '../layout/layout.module.css';
import { quoteUrlWithoutQuery } from '../pictures/pictureUrl';
import { useReportDocumentError } from '../useReportDocumentError';
import { MapsCenter, MapsDefinition } from './definitions';
import { MapPin } from './MapPin';
import { getSettingsOfMapProvider, type MapSettings } from './mapSettings';
import css from './maps.module.css';
import type { MapLayers } from './parseGeoJson';
import { isValidPosition, type Position } from './positions';
import type { MapContent, TileMap } from './tileMap';
import { useMapLayers } from './useMapLayers';

/** A map. Its frame is drawn immediately, and the map appears in it when the map library has loaded. */
export const maps = component(MapsDefinition, (properties, self) => {
  const style = useStyle(MapsStyle);
  const isDark = useThemeMode() === 'dark';
  const mode = properties.theme ?? (isDark ? 'dark' : 'light');
  const settings = getSettingsOfMapProvider(properties, style, mode);
  const { width, ends, isAbovePins } = settings.line;
  const lineClass = cssClass({
    '--line': style[`${mode}PolylineColor`],
    '--ring': style[`${mode}RadiusColor`],
    '--line-width': width,
    '--line-ends': ends,
    '--line-joins': ends === 'round' ? 'round' : 'miter',
    '--line-level': isAbovePins ? '650' : '450',
  });
  const View = properties.mapType === 'edit' ? PositionPicker : PlacesMap;
  return (
    <div
      {...self.root}
      className={`${css.frame} ${layout.open} ${cssClass({ '--ratio': aspectRatios[properties.aspectRatio] })}`}
    >
      {/* Themes define the line colours of all maps with tokens of the light mode, even those of dark maps. */}
      <ThemeModeOverride mode="light">
        <div className={lineClass}>
          <ThemeModeOverride mode={mode}>
            <View properties={properties} settings={settings} self={self} />
          </ThemeModeOverride>
        </div>
      </ThemeModeOverride>
    </div>
  );
});

type Properties = Resolved<RecordOf<typeof MapsDefinition>>;

/** The ratio of width to height. */
const aspectRatios = {
  square: '1',
  rectangle1: '4 / 3',
  rectangle2: '16 / 9',
  rectangle3: '8 / 3',
  rectangle6: '9 / 16',
} as const;

interface Props {
  readonly properties: Properties;
  readonly settings: MapSettings;
  readonly self: Self;
}

/** A map that shows pins, lines and areas. */
function PlacesMap(props: Props): ReactNode {
  const layers = useMapLayers(props.properties, props.self);
  return <MapView {...props} layers={props.properties.route === 'on' ? layers : { ...layers, lines: [] }} />;
}

/** A map on which shoppers select a position. They move the map below a pin that stays in the middle. */
function PositionPicker(props: Props): ReactNode {
  const point = props.properties.center ?? MapsCenter.defaults;
  return (
    <MapView
      {...props}
      isPositionPicker
      layers={{ pins: [{ ...props.settings.pickerPin, point }], lines: [], areas: [] }}
    />
  );
}

interface ViewProps extends Props {
  readonly layers: MapLayers;
  readonly isPositionPicker?: boolean;
}

function MapView({ properties, settings, self, layers, isPositionPicker = false }: ViewProps): ReactNode {
  const center = properties.center ?? layers.pins[0]?.point ?? MapsCenter.defaults;
  const box = useRef<HTMLDivElement>(null);
  const [pinElements] = useState(() => new PinElements());
  const [error, setError] = useState<string>();
  const { map, tileState } = useTileMap(box, isPositionPicker, pinElements, setError);
  const pins = properties.pinPoint === 'on' ? layers.pins : [];

  useReportDocumentError(self, error);
  useReportDocumentError(self, describeInvalidPositions(center, layers));
  useEffect(() => map?.update(createMapContent(center, properties, settings, layers)));
  const { centerSpacing } = useStyle(MapsStyle);
  const centerMap = () => {
    if (isPositionPicker) return map?.returnToInitialView();
    if (!box.current) return;
    const spacingPx = Number.parseFloat(readCssTokenValue(box.current, centerSpacing));
    map?.zoomToFitIfSeveralPins(spacingPx * settings.pinMarginFactor);
  };

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys move the map, as a finger does */}
      <div
        {...ariaAttributes(properties.semanticLabel)}
        ref={box}
        className={css.map}
        tabIndex={settings.gestures.drag ? 0 : undefined}
        onKeyDown={(event) => {
          if (event.target === event.currentTarget && map?.handleKey(event.key)) event.preventDefault();
        }}
      />
      {pins.map((pin, index) =>
        createPortal(
          <MapPin pin={pin} self={self} testId={self.partName(`pin_${index}`)} />,
          pinElements.get(index),
          index,
        ),
      )}
      {tileState !== 'loaded' && <DelayedRetryButton />}
      {properties.enableCenterButton && (
        <CenterButton isAboveConfirmButton={isPositionPicker} onTap={centerMap} testId={self.partName('center')} />
      )}
      {isPositionPicker && (
        // Shoppers can only confirm a position once the map has loaded, or has failed to load.
        <ConfirmButton map={tileState === 'loading' ? undefined : map} properties={properties} self={self} />
      )}
    </>
  );
}

function createMapContent(
  center: Position,
  { zoom, minZoom, maxZoom, pinPoint, locationRadius }: Properties,
  { tiles, gestures, radius }: MapSettings,
  { pins, lines, areas }: MapLayers,
): MapContent {
  return {
    view: { center, zoom, minZoom, maxZoom },
    tiles,
    gestures,
    shapes: {
      positions: pins.map(({ point }) => point),
      hasPins: pinPoint === 'on',
      lines,
      areas,
      radius: locationRadius === 'on' ? radius : undefined,
    },
  };
}

/** Returns an error message if some of the positions on a map don't exist. */
function describeInvalidPositions(center: Position, { pins, lines, areas }: MapLayers): string | undefined {
  const positions = [center, ...pins.map(({ point }) => point), ...lines.flat(), ...areas.flat(2)];
  const invalidCount = positions.filter((position) => !isValidPosition(position)).length;
  if (invalidCount === 0) return undefined;
  return `${invalidCount} positions are invalid. Latitudes go from -90 to 90, longitudes from -180 to 180.`;
}

interface CenterButtonProps {
  readonly isAboveConfirmButton: boolean;
  readonly onTap: () => void;
  readonly testId: string | undefined;
}

function CenterButton({ isAboveConfirmButton, onTap, testId }: CenterButtonProps): ReactNode {
  const style = useStyle(MapsStyle);
  const positionClass = cssClass({ '--confirm': isAboveConfirmButton ? style.confirmButtonHeight : undefined });
  return (
    <div className={`${css.center} ${positionClass}`}>
      <IconButton
        icon={{ name: style.centerIconName, family: style.centerIconFontFamily }}
        label={appText('centerMap') ?? 'Center the map'}
        size={style.centerButtonSize}
        variant={style.centerButtonVariant}
        onTap={onTap}
        testId={testId}
      />
    </div>
  );
}

interface ConfirmButtonProps extends Pick<Props, 'properties' | 'self'> {
  /** Without a map, the button is disabled. */
  readonly map: TileMap | undefined;
}

function ConfirmButton({ map, properties, self }: ConfirmButtonProps): ReactNode {
  const { confirmButtonText, onPositionConfirm, styleOverrides } = properties;
  const style = useStyle(MapsStyle);
  const icon = styleOverrides?.confirmIconName ?? style.confirmButtonIconName;
  const confirm = ({ center }: TileMap) => {
    const values = { latitude: real.format(center.latitude), longitude: real.format(center.longitude) };
    // Expressions in the document can read the whole position as one JSON string, through the variable
    // "[var:system:inputResult]".
    onPositionConfirm?.(values, JSON.stringify(values), { isChoice: true });
  };
  return (
    <div className={`${css.confirm} ${cssClass(gridAlignmentStyles(style.confirmButtonAlignment))}`}>
      <div className={cssClass({ height: style.confirmButtonHeight })}>
        <Button
          text={confirmButtonText}
          semanticLabel={confirmButtonText ? undefined : getIconLabel(icon)}
          icon={{ name: icon }}
          iconType={style.confirmButtonIconPosition}
          onTap={onPositionConfirm && map ? () => confirm(map) : undefined}
          testId={self.partName('confirm')}
        />
      </div>
    </div>
  );
}

/** How long a map may take to load before a button offers to try again. */
const retryButtonDelayMs = 5000;

/** A button that loads the map again. It appears after a delay, because most maps load without it. */
function DelayedRetryButton(): ReactNode {
  const [state, setState] = useState<'hidden' | 'ready' | 'retrying'>('hidden');
  useEffect(() => {
    if (state === 'ready') return;
    const timer = setTimeout(setState, retryButtonDelayMs, 'ready');
    return () => clearTimeout(timer);
  }, [state]);
  if (state === 'hidden') return null;
  const retry = () => {
    setState('retrying');
    dispatchOnlineEventToRetryRequests();
  };
  return (
    <div className={css.retry}>
      <Button text={appText('offlineRetryButton')} variant="secondary" loading={state === 'retrying'} onTap={retry} />
    </div>
  );
}

/**
 * The elements in which the pins are drawn, by the index of the pin. The map library moves these elements together with
 * the map.
 */
class PinElements {
  private readonly elements: HTMLElement[] = [];

  get(index: number): HTMLElement {
    this.elements[index] ??= document.createElement('div');
    return this.elements[index];
  }
}

/** Whether any tile of the map has loaded yet. "failed" can still change to "loaded", when a later tile loads. */
type TileState = 'loading' | 'failed' | 'loaded';

/** Loads the map library, and creates a map in `box`. The map is destroyed when the component disappears. */
function useTileMap(
  box: RefObject<HTMLElement | null>,
  isPositionPicker: boolean,
  pins: PinElements,
  onProblem: (problem: string) => void,
) {
  const [map, setMap] = useState<TileMap>();
  const [tileState, setTileState] = useState<TileState>('loading');
  const [loadError, setLoadError] = useState<unknown>();
  useEffect(() => {
    let createdMap: TileMap | undefined;
    let isMounted = true;
    const createMap = ({ TileMap }: typeof import('./tileMap')) => {
      if (!isMounted || !box.current) return;
      createdMap = new TileMap({
        element: box.current,
        isPositionPicker,
        getPinElement: (index) => pins.get(index),
        onFirstTileLoaded: () => setTileState('loaded'),
        onFirstTileFailed({ urlTemplate }) {
          onProblem(`Tiles of ${quoteUrlWithoutQuery(urlTemplate)} don't come.`);
          setTileState((state) => (state === 'loading' ? 'failed' : state));
        },
      });
      setMap(createdMap);
    };
    retryWhileCodeFailsToLoad(() => import('./tileMap')).then(createMap, setLoadError);
    return () => {
      isMounted = false;
      createdMap?.destroy();
    };
  }, [box, isPositionPicker, pins, onProblem]);
  if (loadError) throw loadError;
  return { map, tileState };
}
