import { type Coords, type DoneCallback, GridLayer } from 'leaflet';
import { tileUrlSuffix } from '../../platform/pictureCache';
import { RetryTimer } from '../../platform/retryTimer';
import { delay } from '../../platform/timeLimits';
import type { TileSource } from './mapSettings';

/** The background of a map. It consists of tiles: square images that a tile server draws. */
export class TileLayer extends GridLayer {
  private readonly source: TileSource;
  private readonly removed = new AbortController();

  constructor(source: TileSource) {
    // Tile servers draw tiles up to zoom level 18. At higher levels, the map enlarges these tiles.
    super({ maxNativeZoom: 18, maxZoom: 24 });
    this.source = source;
    this.on('tileunload', ({ tile }) => {
      tile.onerror = null;
      // Remove the image from the tile. Otherwise, Chrome would keep the tile and the whole map in memory.
      tile.src = '';
    });
    this.on('remove', () => this.removed.abort());
  }

  override createTile(coordinates: Coords, done: DoneCallback): HTMLElement {
    const tile = document.createElement('img');
    tile.alt = '';
    const tileUrl = fillTileUrl(this.source, coordinates);
    const { headers } = this.source;
    const load = () => {
      if (!headers) tile.src = tileUrl + tileUrlSuffix;
      else this.loadTileWithHeaders(tile, tileUrl, headers).catch(fail);
    };
    const retryTimer = new RetryTimer(() => tile.isConnected && load());
    const fail = (error: Error) => {
      if (this.removed.signal.aborted) return;
      done(error, tile);
      retryTimer.scheduleRetry();
    };
    tile.onload = () => done(undefined, tile);
    tile.onerror = () => fail(new Error("The map tile can't be loaded."));
    load();
    return tile;
  }

  /** Loads a tile with `fetch`, because `<img>` elements can't send headers. */
  private async loadTileWithHeaders(
    image: HTMLImageElement,
    tileUrl: string,
    headers: Record<string, string>,
  ): Promise<void> {
    const response = await fetchWithRetries(tileUrl, { headers, signal: this.removed.signal });
    if (!response.ok) throw new Error(`The response has the status ${response.status}.`);
    const url = URL.createObjectURL(await response.blob());
    image.addEventListener('load', () => URL.revokeObjectURL(url), { once: true });
    image.src = url;
  }
}

function fillTileUrl({ urlTemplate, subdomains }: TileSource, { x, y, z }: Pick<Coords, 'x' | 'y' | 'z'>): string {
  const values: Readonly<Record<string, string | number | undefined>> = {
    x,
    y,
    z,
    s: subdomains[Math.abs(x + y) % subdomains.length],
    r: devicePixelRatio > 1 ? '@2x' : '',
  };
  return urlTemplate.replace(/\{(\w+)\}/g, (_, name) => String(values[name] ?? ''));
}

/** How long to wait before each retry if the tile server is busy. */
const busyServerDelaysMs = [500, 750, 1125];

async function fetchWithRetries(url: string, request: RequestInit): Promise<Response> {
  for (const delayMs of busyServerDelaysMs) {
    const response = await fetch(url, request);
    if (response.status !== 503) return response;
    await delay(delayMs);
  }
  return fetch(url, request);
}
