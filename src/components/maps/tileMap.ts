import { observeSize } from '../../platform/observeSize';
import 'leaflet/dist/leaflet.css';
import {
  type CircleMarkerOptions,
  circle,
  circleMarker,
  divIcon,
  type LatLngExpression,
  Map as LeafletMap,
  latLngBounds,
  layerGroup,
  type MapOptions,
  marker,
  polygon,
  polyline,
  svg,
} from 'leaflet';
import { findScrollParent } from '../../engine/nodes/scroller';
import { deepEqual } from '../../records/values';
import type { Gestures, MapSettings, TileSource } from './mapSettings';
import css from './maps.module.css';
import { normalizePosition, type Position } from './positions';
import { TileLayer } from './tileLayer';

/** Everything that a map shows. */
export interface MapContent {
  readonly view: {
    readonly center: Position;
    readonly zoom: number;
    readonly minZoom: number | undefined;
    readonly maxZoom: number | undefined;
  };
  readonly tiles: TileSource;
  readonly gestures: Gestures;
  readonly shapes: {
    /** The positions for pins and circles. */
    readonly positions: readonly Position[];
    /** Whether to draw a pin at every position. */
    readonly hasPins: boolean;
    readonly lines: readonly (readonly Position[])[];
    readonly areas: readonly (readonly (readonly Position[])[])[];
    /** The radius of the circle around each position. Without a radius, there are no circles. */
    readonly radius: MapSettings['radius'] | undefined;
  };
}

interface TileMapOptions {
  readonly element: HTMLElement;
  /** Whether shoppers select a position by moving the map below a single pin in its middle. */
  readonly isPositionPicker: boolean;
  /** Returns the element in which the pin with this index is drawn. */
  readonly getPinElement: (index: number) => HTMLElement;
  readonly onFirstTileLoaded: () => void;
  /** Called for the first tile that can't be loaded. Other tiles can still load. */
  readonly onFirstTileFailed: (source: TileSource) => void;
}

/** Draws a map on the page. Only this class and `TileLayer` use the map library. */
export class TileMap {
  private readonly map: LeafletMap;
  private readonly drawing = layerGroup();
  private content: MapContent | undefined;
  private tiles: TileLayer | undefined;
  private centerMarkers: readonly { setLatLng(place: LatLngExpression): unknown }[] = [];
  private readonly destroyed = new AbortController();

  constructor(private readonly options: TileMapOptions) {
    const { element, isPositionPicker } = options;
    // Lines and areas are also drawn outside of the visible part, so that a finger that moves the map doesn't reveal an
    // empty area.
    this.map = new LeafletMap(element, { ...libraryOptions, renderer: svg({ padding: 1 }) });
    this.map.createPane('lines');
    this.drawing.addTo(this.map);
    if (isPositionPicker) this.map.on('move', () => this.moveCenterMarkersToMapCenter());
    else this.letVerticalSwipesScrollPage();
    const stopObserving = observeSize([element], () => this.keepCenterOnResize());
    this.destroyed.signal.addEventListener('abort', stopObserving);
    // When the phone is back online, load the tiles again in a new layer. Redrawing the old layer would request tiles
    // for zoom levels such as 13.25, which no server has.
    addEventListener('online', () => this.content && this.replaceTiles(this.content.tiles), {
      signal: this.destroyed.signal,
    });
  }

  /**
   * Updates only what has changed. For example, a new pin doesn't move the map away from where the shopper has moved
   * it.
   */
  update(content: MapContent): void {
    const previous = this.content;
    this.content = content;
    if (!deepEqual(previous?.gestures, content.gestures)) this.setEnabledGestures(content.gestures);
    if (!deepEqual(previous?.view, content.view)) this.setView(content.view);
    if (!deepEqual(previous?.tiles, content.tiles)) this.replaceTiles(content.tiles);
    if (!deepEqual(previous?.shapes, content.shapes)) this.replacePinsAndShapes(content.shapes);
  }

  get center(): Position {
    const { lat, lng } = this.map.getCenter();
    return normalizePosition({ latitude: lat, longitude: lng });
  }

  /** Moves the map back to the position and zoom level that the document sets. */
  returnToInitialView(): void {
    if (this.content) this.setView(this.content.view);
  }

  /** Moves and zooms the map so that all pins are visible. */
  zoomToFitIfSeveralPins(marginPx: number): void {
    const { positions = [] } = this.content?.shapes ?? {};
    if (positions.length < 2) return;
    const pinHeights = positions.map(
      (_, index) => this.options.getPinElement(index).firstElementChild?.clientHeight ?? 0,
    );
    this.map.fitBounds(latLngBounds(positions.map(toLatLng)), {
      animate: false,
      maxZoom: 17,
      // Pins are drawn above their positions, so the map needs more space at the top.
      paddingTopLeft: [marginPx, marginPx + Math.max(...pinHeights)],
      paddingBottomRight: [marginPx, marginPx],
    });
  }

  /** Moves or zooms the map with the arrow keys, "+" and "-". Returns whether the key had an effect. */
  handleKey(key: string): boolean {
    const offsetPx = panByKeyPx[key];
    const { drag, pinch, doubleTap } = this.content?.gestures ?? {};
    if (offsetPx && drag) this.map.panBy(offsetPx);
    else if (key === '+' && (pinch || doubleTap)) this.map.zoomIn();
    else if (key === '-' && (pinch || doubleTap)) this.map.zoomOut();
    else return false;
    return true;
  }

  destroy(): void {
    this.destroyed.abort();
    this.map.remove();
  }

  /** Keeps the same position in the middle of the map when the size of the map changes. */
  private keepCenterOnResize(): void {
    const { clientWidth, clientHeight } = this.options.element;
    if (!this.content || this.map.getSize().equals([clientWidth, clientHeight])) return;
    const [center, zoom] = [this.map.getCenter(), this.map.getZoom()];
    this.map.invalidateSize({ pan: false });
    this.map.setView(center, zoom, { animate: false });
  }

  private setEnabledGestures({ drag, fling, doubleTap, pinch, pinchMove }: Gestures): void {
    const { map } = this;
    const { isPositionPicker, element } = this.options;
    setEnabled(map.dragging, drag);
    setEnabled(map.doubleClickZoom, doubleTap);
    setEnabled(map.touchZoom, pinch);
    map.options.inertia = fling;
    // For the map library, `true` means to zoom around the fingers, and "center" around the middle of the map. In a
    // position picker, the selected position must stay in the middle, below the pin.
    map.options.doubleClickZoom = isPositionPicker ? 'center' : true;
    // Zooming around the fingers also moves the map, so without `pinchMove` a pinch zooms around the middle.
    map.options.touchZoom = isPositionPicker || !pinchMove ? 'center' : true;
    element.style.touchAction = toTouchAction(drag, isPositionPicker);
  }

  private setView({ center, zoom, minZoom, maxZoom }: MapContent['view']): void {
    this.map.options.minZoom = minZoom;
    this.map.options.maxZoom = maxZoom ?? 18;
    this.map.setView(toLatLng(center), zoom, { animate: false });
  }

  private replaceTiles(source: TileSource): void {
    const { onFirstTileLoaded, onFirstTileFailed } = this.options;
    this.tiles?.remove();
    this.tiles = undefined;
    if (!source.urlTemplate) {
      // A map without tiles only shows its pins and lines, so there is nothing to wait for.
      onFirstTileLoaded();
      return;
    }
    this.tiles = new TileLayer(source).addTo(this.map);
    this.tiles.once('tileload', onFirstTileLoaded);
    this.tiles.once('tileerror', () => onFirstTileFailed(source));
  }

  private replacePinsAndShapes({ positions, hasPins, lines, areas, radius }: MapContent['shapes']): void {
    const { isPositionPicker, getPinElement } = this.options;
    const circles = radius ? positions.map((center) => createRadiusCircle(center, radius)) : [];
    const pins = hasPins ? positions.map((position, index) => createPinMarker(position, getPinElement(index))) : [];
    this.drawing.clearLayers();
    for (const shape of [...areas.map(createArea), ...circles, ...pins, ...lines.map(createLine)])
      this.drawing.addLayer(shape);
    // In a position picker, the pin and its circle stay in the middle while the map moves.
    this.centerMarkers = isPositionPicker ? [...pins, ...circles] : [];
    this.moveCenterMarkersToMapCenter();
  }

  private moveCenterMarkersToMapCenter(): void {
    for (const centerMarker of this.centerMarkers) centerMarker.setLatLng(this.map.getCenter());
  }

  /**
   * Makes the page scroll when one finger swipes up or down. Sideways swipes and gestures with two fingers move the
   * map.
   */
  private letVerticalSwipesScrollPage(): void {
    const { element } = this.options;
    const { signal } = this.destroyed;
    let start: Touch | undefined;
    const onStart = ({ touches }: TouchEvent) => {
      start = touches.length === 1 ? touches[0] : undefined;
    };
    const onMove = ({ touches: [touch] }: TouchEvent) => {
      if (!start || !touch) return;
      const isVertical = Math.abs(touch.clientY - start.clientY) > Math.abs(touch.clientX - start.clientX);
      const scroller = findScrollParent(element);
      if (isVertical && scroller && scroller.scrollHeight > scroller.clientHeight) this.map.dragging.disable();
      // Only the first movement of a finger decides whether the page scrolls or the map moves.
      start = undefined;
    };
    const onEnd = ({ touches }: TouchEvent) => {
      if (touches.length === 0 && this.content?.gestures.drag) this.map.dragging.enable();
    };
    element.addEventListener('touchstart', onStart, { passive: true, signal });
    element.addEventListener('touchmove', onMove, { passive: true, signal });
    element.addEventListener('touchend', onEnd, { signal });
    element.addEventListener('touchcancel', onEnd, { signal });
  }
}

const libraryOptions: MapOptions = {
  attributionControl: false,
  zoomControl: false,
  // The mouse wheel scrolls the page instead of zooming the map.
  scrollWheelZoom: false,
  boxZoom: false,
  // The library's keyboard support would scroll the page to the map on every tap. `TileMap.handleKey` handles the keys
  // instead.
  keyboard: false,
  // After a pinch, the map keeps its exact zoom level instead of jumping to the nearest whole number.
  zoomSnap: 0,
};

const panByKeyPx: Readonly<Record<string, [number, number]>> = {
  ArrowLeft: [-80, 0],
  ArrowRight: [80, 0],
  ArrowUp: [0, -80],
  ArrowDown: [0, 80],
};

function setEnabled(handler: { enable(): unknown; disable(): unknown }, isOn: boolean): void {
  if (isOn) handler.enable();
  else handler.disable();
}

/** Returns the swipes that scroll the page instead of moving the map, as a value of the CSS property `touch-action`. */
function toTouchAction(canDragMap: boolean, isPositionPicker: boolean): string {
  if (!canDragMap) return 'pan-x pan-y';
  // Vertical swipes scroll the page, so that shoppers can get past a map. In a position picker, swipes in all
  // directions move the map instead.
  return isPositionPicker ? 'none' : 'pan-y';
}

function createPinMarker(position: Position, element: HTMLElement) {
  const icon = divIcon({ html: element, className: '', iconSize: [0, 0] });
  return marker(toLatLng(position), { icon, interactive: false, keyboard: false });
}

function createLine(positions: readonly Position[]) {
  return polyline(positions.map(toLatLng), { className: css.line, interactive: false, pane: 'lines' });
}

function createArea(rings: readonly (readonly Position[])[]) {
  const outlines = rings.map((ring) => ring.map(toLatLng));
  return polygon(outlines, { className: css.area, interactive: false });
}

function createRadiusCircle(center: Position, radius: MapSettings['radius']) {
  const options: CircleMarkerOptions = { className: css.ring, stroke: false, interactive: false };
  return 'metres' in radius
    ? circle(toLatLng(center), { ...options, radius: radius.metres })
    : circleMarker(toLatLng(center), { ...options, radius: radius.pixels });
}

function toLatLng(position: Position): [number, number] {
  const { latitude, longitude } = normalizePosition(position);
  return [latitude, longitude];
}
