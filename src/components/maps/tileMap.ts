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
  marker,
  polygon,
  polyline,
  svg,
} from 'leaflet';
import { scrollerAround } from '../../engine/nodes/scroller';
import { deepEqual } from '../../records/values';
import css from './maps.module.css';
import { onEarth, type Position } from './positions';
import type { Gestures, Provider, TileSource } from './providers';
import { Tiles } from './tiles';

/** What a map shows. */
interface Scene {
  readonly view: {
    readonly center: Position;
    readonly zoom: number;
    readonly minZoom: number | undefined;
    readonly maxZoom: number | undefined;
  };
  readonly tiles: TileSource;
  readonly gestures: Gestures;
  readonly drawing: {
    readonly places: readonly Position[];
    /** Whether a pin stands at each place. */
    readonly hasPins: boolean;
    readonly lines: readonly (readonly Position[])[];
    readonly areas: readonly (readonly (readonly Position[])[])[];
    /** Of a circle around each place. */
    readonly radius: Provider['radius'] | undefined;
  };
}

interface Parts {
  readonly element: HTMLElement;
  /** The shopper moves the map below a single pin, which marks its centre. */
  readonly isChoice: boolean;
  /** What the pin of this number is drawn in. */
  readonly pinElement: (index: number) => HTMLElement;
  readonly onMissingTile: (source: TileSource) => void;
  /** There is something to see, or nothing has come. */
  readonly onDrawn: (isThere: boolean) => void;
}

/** A map on the page. The library that draws it is known here and in `Tiles` only. */
export class TileMap {
  private readonly map: LeafletMap;
  private readonly drawing = layerGroup();
  private scene: Scene | undefined;
  private tiles: Tiles | undefined;
  /** They mark the map's centre while the shopper chooses a place. */
  private followers: readonly { setLatLng(place: LatLngExpression): unknown }[] = [];
  private readonly end = new AbortController();

  constructor(private readonly parts: Parts) {
    const { element, isChoice } = parts;
    this.map = new LeafletMap(element, {
      attributionControl: false,
      zoomControl: false,
      // The wheel scrolls the page.
      scrollWheelZoom: false,
      boxZoom: false,
      // It would scroll the page to the map at every tap.
      keyboard: false,
      // The map stays at the zoom at which the fingers have left it.
      zoomSnap: 0,
      // Wide enough for all that a finger draws into view before it lets go.
      renderer: svg({ padding: 1 }),
    });
    this.map.createPane('lines');
    this.drawing.addTo(this.map);
    if (isChoice) this.map.on('move', () => this.follow());
    else this.letPageScroll();
    const stopFitting = observeSize([element], () => this.fit());
    this.end.signal.addEventListener('abort', stopFitting);
    // A layer that is only redrawn asks for squares between two zooms, which no server has.
    addEventListener('online', () => this.scene && this.lay(this.scene.tiles), { signal: this.end.signal });
  }

  /** What hasn't changed stays as it is, also where the shopper has moved the map to. */
  show(scene: Scene): void {
    const before = this.scene;
    this.scene = scene;
    if (!deepEqual(before?.gestures, scene.gestures)) this.allow(scene.gestures);
    if (!deepEqual(before?.view, scene.view)) this.look(scene.view);
    if (!deepEqual(before?.tiles, scene.tiles)) this.lay(scene.tiles);
    if (!deepEqual(before?.drawing, scene.drawing)) this.draw(scene.drawing);
  }

  get center(): Position {
    const { lat, lng } = this.map.getCenter();
    return onEarth({ latitude: lat, longitude: lng });
  }

  /** Back to the place that the document shows, or to all pins with free room around them. */
  recenter(spacing: number): void {
    if (!this.scene) return;
    const { drawing, view } = this.scene;
    if (this.parts.isChoice) {
      this.map.setView(place(view.center), view.zoom, { animate: false });
    } else if (drawing.places.length > 1) {
      const heights = drawing.places.map(
        (_, index) => this.parts.pinElement(index).firstElementChild?.clientHeight ?? 0,
      );
      this.map.fitBounds(latLngBounds(drawing.places.map(place)), {
        animate: false,
        maxZoom: 17,
        // Pins stand above their places.
        paddingTopLeft: [spacing, spacing + Math.max(...heights)],
        paddingBottomRight: [spacing, spacing],
      });
    }
  }

  press(key: string): boolean {
    const step = steps[key];
    const { drag, pinch, doubleTap } = this.scene?.gestures ?? {};
    if (step && drag) this.map.panBy(step);
    else if (key === '+' && (pinch || doubleTap)) this.map.zoomIn();
    else if (key === '-' && (pinch || doubleTap)) this.map.zoomOut();
    else return false;
    return true;
  }

  remove(): void {
    this.end.abort();
    this.map.remove();
  }

  /** Another size leaves the same place in the middle. */
  private fit(): void {
    const { clientWidth, clientHeight } = this.parts.element;
    if (!this.scene || this.map.getSize().equals([clientWidth, clientHeight])) return;
    const [center, zoom] = [this.map.getCenter(), this.map.getZoom()];
    this.map.invalidateSize({ pan: false });
    this.map.setView(center, zoom, { animate: false });
  }

  private allow({ drag, fling, doubleTap, pinch, pinchMove }: Gestures): void {
    const { map, parts } = this;
    // The chosen place stays below its pin while the map is zoomed.
    map.options.touchZoom = parts.isChoice || !pinchMove ? 'center' : true;
    map.options.doubleClickZoom = parts.isChoice ? 'center' : true;
    map.options.inertia = fling;
    switchTo(map.dragging, drag);
    switchTo(map.doubleClickZoom, doubleTap);
    switchTo(map.touchZoom, pinch);
    // What the map leaves alone scrolls the page.
    const taken = parts.isChoice ? 'none' : 'pan-y';
    parts.element.style.touchAction = drag ? taken : 'pan-x pan-y';
  }

  private look({ center, zoom, minZoom, maxZoom }: Scene['view']): void {
    this.map.options.minZoom = minZoom;
    this.map.options.maxZoom = maxZoom ?? 18;
    this.map.setView(place(center), zoom, { animate: false });
  }

  private lay(source: TileSource): void {
    this.tiles?.remove();
    this.tiles = source.template ? new Tiles(source).addTo(this.map) : undefined;
    this.tiles?.once('tileerror', () => this.parts.onMissingTile(source));
    this.tiles?.once('tileerror', () => this.parts.onDrawn(false));
    if (this.tiles) this.tiles.once('tileload', () => this.parts.onDrawn(true));
    else this.parts.onDrawn(true);
  }

  private draw({ places, hasPins, lines, areas, radius }: Scene['drawing']): void {
    const circles = radius ? places.map((center) => ringAround(center, radius)) : [];
    const pins = (hasPins ? places : []).map((point, index) =>
      marker(place(point), {
        icon: divIcon({ html: this.parts.pinElement(index), className: '', iconSize: [0, 0] }),
        interactive: false,
        keyboard: false,
      }),
    );
    this.followers = this.parts.isChoice ? [...pins, ...circles] : [];
    this.drawing.clearLayers();
    for (const layer of [
      ...areas.map((rings) =>
        polygon(
          rings.map((ring) => ring.map(place)),
          { className: css.area, interactive: false },
        ),
      ),
      ...circles,
      ...pins,
      ...lines.map((points) => polyline(points.map(place), { className: css.line, interactive: false, pane: 'lines' })),
    ]) {
      this.drawing.addLayer(layer);
    }
    this.follow();
  }

  private follow(): void {
    for (const follower of this.followers) follower.setLatLng(this.map.getCenter());
  }

  /** A finger that goes up or down scrolls the page. One that sets out sideways moves the map, and so do two. */
  private letPageScroll(): void {
    const { element } = this.parts;
    const { signal } = this.end;
    let start: Touch | undefined;
    const onStart = ({ touches }: TouchEvent) => {
      start = touches.length === 1 ? touches[0] : undefined;
    };
    const onMove = ({ touches: [touch] }: TouchEvent) => {
      if (!start || !touch) return;
      const isUpright = Math.abs(touch.clientY - start.clientY) > Math.abs(touch.clientX - start.clientX);
      const scroller = scrollerAround(element);
      if (isUpright && scroller && scroller.scrollHeight > scroller.clientHeight) this.map.dragging.disable();
      start = undefined;
    };
    const onEnd = ({ touches }: TouchEvent) => {
      if (touches.length === 0 && this.scene?.gestures.drag) this.map.dragging.enable();
    };
    element.addEventListener('touchstart', onStart, { passive: true, signal });
    element.addEventListener('touchmove', onMove, { passive: true, signal });
    element.addEventListener('touchend', onEnd, { signal });
    element.addEventListener('touchcancel', onEnd, { signal });
  }
}

const steps: Readonly<Record<string, [number, number]>> = {
  ArrowLeft: [-80, 0],
  ArrowRight: [80, 0],
  ArrowUp: [0, -80],
  ArrowDown: [0, 80],
};

function switchTo(handler: { enable(): unknown; disable(): unknown }, isOn: boolean): void {
  if (isOn) handler.enable();
  else handler.disable();
}

function ringAround(center: Position, radius: Provider['radius']) {
  const looks: CircleMarkerOptions = { className: css.ring, stroke: false, interactive: false };
  return 'metres' in radius
    ? circle(place(center), { ...looks, radius: radius.metres })
    : circleMarker(place(center), { ...looks, radius: radius.pixels });
}

function place(position: Position): [number, number] {
  const { latitude, longitude } = onEarth(position);
  return [latitude, longitude];
}
