import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { spokenName } from '../../design/icons';
import { look } from '../../design/look';
import { MapsStyle } from '../../design/styles/maps';
import { ModeScope, tokenValue, useStyle, useThemeMode } from '../../design/ThemeScope';
import { component, type Self } from '../../engine/nodes/component';
import type { Settled } from '../../engine/nodes/resolveProperties';
import { retryFailedRequests } from '../../platform/connectivity';
import { retryUntilLoaded } from '../../platform/loadChunk';
import { appText } from '../../platform/texts/appText';
import { real } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { Button } from '../buttons/Button';
import { IconButton } from '../buttons/IconButton';
import { placing } from '../layout/align';
import layout from '../layout/layout.module.css';
import { named } from '../named';
import { shortly } from '../pictures/pictureAddress';
import { useMistake } from '../useMistake';
import { MapsCenter, MapsDefinition } from './definitions';
import type { Layers } from './geoJson';
import { MapPin } from './MapPin';
import css from './maps.module.css';
import { isOnEarth } from './positions';
import { type Provider, providerOf } from './providers';
import type { TileMap } from './tileMap';
import { useLayers } from './useLayers';

/** The frame is there at once; the map comes into it when the library that draws it has been loaded. */
export const maps = component(MapsDefinition, (properties, self) => {
  const style = useStyle(MapsStyle);
  const isDark = useThemeMode() === 'dark';
  const mode = properties.theme ?? (isDark ? 'dark' : 'light');
  const provider = providerOf(properties, style, mode);
  const { width, ends, isAbovePins } = provider.line;
  const looks = look({
    '--line': style[`${mode}PolylineColor`],
    '--ring': style[`${mode}RadiusColor`],
    '--line-width': width,
    '--line-ends': ends,
    '--line-joins': ends === 'round' ? 'round' : 'miter',
    '--line-level': isAbovePins ? '650' : '450',
  });
  const View = properties.mapType === 'edit' ? Choice : Places;
  return (
    <div
      {...self.root}
      className={`${css.frame} ${layout.open} ${look({ '--ratio': ratios[properties.aspectRatio] })}`}
    >
      {/* A theme has a colour for light maps and one for dark maps, both as the app shows them in its light mode. */}
      <ModeScope mode="light">
        <div className={looks}>
          <ModeScope mode={mode}>
            <View properties={properties} provider={provider} self={self} />
          </ModeScope>
        </div>
      </ModeScope>
    </div>
  );
});

type Properties = Settled<RecordOf<typeof MapsDefinition>>;

/** Width divided by height. */
const ratios = {
  square: '1',
  rectangle1: '4 / 3',
  rectangle2: '16 / 9',
  rectangle3: '8 / 3',
  rectangle6: '9 / 16',
} as const;

interface Props {
  readonly properties: Properties;
  readonly provider: Provider;
  readonly self: Self;
}

/** Shows places, and ways between them. */
function Places(props: Props): ReactNode {
  const layers = useLayers(props.properties, props.self);
  return <MapView {...props} layers={props.properties.route === 'on' ? layers : { ...layers, lines: [] }} />;
}

/** Lets the shopper choose a place: the map moves below a pin that marks its centre. */
function Choice(props: Props): ReactNode {
  const point = props.properties.center ?? MapsCenter.defaults;
  return (
    <MapView {...props} isChoice layers={{ pins: [{ ...props.provider.chosenPin, point }], lines: [], areas: [] }} />
  );
}

interface ViewProps extends Props {
  readonly layers: Layers;
  readonly isChoice?: boolean;
}

function MapView({ properties, provider, self, layers, isChoice = false }: ViewProps): ReactNode {
  const { zoom, minZoom, maxZoom, pinPoint, locationRadius, semanticLabel } = properties;
  const { tiles, gestures } = provider;
  const center = properties.center ?? layers.pins[0]?.point ?? MapsCenter.defaults;
  const box = useRef<HTMLDivElement>(null);
  const [pinElements] = useState(() => new Elements());
  const [problem, setProblem] = useState<string>();
  const { map, isDrawn, isThere } = useTileMap(box, isChoice, pinElements, setProblem);
  const pins = pinPoint === 'on' ? layers.pins : [];

  useMistake(self, problem);
  const positions = [center, ...layers.pins.map(({ point }) => point), ...layers.lines.flat(), ...layers.areas.flat(2)];
  const stray = positions.filter((position) => !isOnEarth(position)).length;
  useMistake(
    self,
    stray > 0 ? `${stray} positions are invalid. Latitudes go from -90 to 90, longitudes from -180 to 180.` : undefined,
  );
  useEffect(() => {
    map?.show({
      view: { center, zoom, minZoom, maxZoom },
      tiles,
      gestures,
      drawing: {
        places: layers.pins.map(({ point }) => point),
        hasPins: pinPoint === 'on',
        lines: layers.lines,
        areas: layers.areas,
        radius: locationRadius === 'on' ? provider.radius : undefined,
      },
    });
  });

  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys do what a finger does */}
      <div
        {...named(semanticLabel)}
        ref={box}
        className={css.map}
        tabIndex={gestures.drag ? 0 : undefined}
        onKeyDown={(event) => {
          if (event.target === event.currentTarget && map?.press(event.key)) event.preventDefault();
        }}
      />
      {pins.map((pin, index) =>
        createPortal(<MapPin pin={pin} self={self} testId={self.part(`pin_${index}`)} />, pinElements.at(index), index),
      )}
      {!isThere && <TryAgain />}
      <Buttons {...{ box, map, isDrawn, isChoice, properties, provider, self }} />
    </>
  );
}

interface ButtonsProps extends Props {
  readonly box: RefObject<HTMLElement | null>;
  readonly map: TileMap | undefined;
  readonly isDrawn: boolean;
  readonly isChoice: boolean;
}

function Buttons({ box, map, isDrawn, isChoice, properties, provider, self }: ButtonsProps): ReactNode {
  const { enableCenterButton, confirmButtonText, onPositionConfirm, styleOverrides } = properties;
  const style = useStyle(MapsStyle);
  const recenter = () => {
    if (!box.current) return;
    map?.recenter(Number.parseFloat(tokenValue(box.current, style.centerSpacing)) * provider.spacing);
  };
  const confirm = ({ center: { latitude, longitude } }: TileMap) => {
    const values = { latitude: real.format(latitude), longitude: real.format(longitude) };
    onPositionConfirm?.(values, JSON.stringify(values), { isChoice: true });
  };
  const confirmIcon = styleOverrides?.confirmIconName ?? style.confirmButtonIconName;
  return (
    <>
      {enableCenterButton && (
        <div className={`${css.center} ${look({ '--confirm': isChoice ? style.confirmButtonHeight : undefined })}`}>
          <IconButton
            icon={{ name: style.centerIconName, family: style.centerIconFontFamily }}
            label={appText('centerMap') ?? 'Center the map'}
            size={style.centerButtonSize}
            variant={style.centerButtonVariant}
            onTap={recenter}
            testId={self.part('center')}
          />
        </div>
      )}
      {isChoice && (
        <div className={`${css.confirm} ${look(placing(style.confirmButtonAlignment))}`}>
          <div className={look({ height: style.confirmButtonHeight })}>
            <Button
              text={confirmButtonText}
              semanticLabel={confirmButtonText ? undefined : spokenName(confirmIcon)}
              icon={{ name: confirmIcon }}
              iconType={style.confirmButtonIconPosition}
              // Nobody confirms a place without having seen it.
              onTap={onPositionConfirm && map && isDrawn ? () => confirm(map) : undefined}
              testId={self.part('confirm')}
            />
          </div>
        </div>
      )}
    </>
  );
}

/** So many milliseconds a map may take before its shopper is told that they can do something. */
const patience = 5000;

/** Stands on a map that doesn't come. */
function TryAgain(): ReactNode {
  const [isTrying, setTrying] = useState<boolean>();
  useEffect(() => {
    if (isTrying === false) return;
    const timer = setTimeout(setTrying, patience, false);
    return () => clearTimeout(timer);
  }, [isTrying]);
  if (isTrying === undefined) return null;
  const ask = () => {
    setTrying(true);
    retryFailedRequests();
  };
  return (
    <div className={css.missing}>
      <Button text={appText('offlineRetryButton')} variant="secondary" loading={isTrying} onTap={ask} />
    </div>
  );
}

/** The elements that pins are drawn in, by their place in the list. The map moves them. */
class Elements {
  private readonly made: HTMLElement[] = [];

  at(index: number): HTMLElement {
    this.made[index] ??= document.createElement('div');
    return this.made[index];
  }
}

function useTileMap(
  box: RefObject<HTMLElement | null>,
  isChoice: boolean,
  pins: Elements,
  onProblem: (problem: string) => void,
) {
  const [map, setMap] = useState<TileMap>();
  const [isDrawn, setDrawn] = useState(false);
  const [isThere, setThere] = useState(false);
  const [fault, setFault] = useState<unknown>();
  useEffect(() => {
    let opened: TileMap | undefined;
    let isWanted = true;
    const open = ({ TileMap }: typeof import('./tileMap')) => {
      if (!isWanted || !box.current) return;
      opened = new TileMap({
        element: box.current,
        isChoice,
        pinElement: (index) => pins.at(index),
        onMissingTile: ({ template }) => onProblem(`Tiles of ${shortly(template)} don't come.`),
        onDrawn(isThere) {
          setDrawn(true);
          if (isThere) setThere(true);
        },
      });
      setMap(opened);
    };
    retryUntilLoaded(() => import('./tileMap')).then(open, setFault);
    return () => {
      isWanted = false;
      opened?.remove();
    };
  }, [box, isChoice, pins, onProblem]);
  if (fault) throw fault;
  return { map, isDrawn, isThere };
}
