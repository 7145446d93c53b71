import type { ReactNode } from 'react';
import { type Listener, Listeners } from '../../engine/state/listeners';
import type { Texts } from '../../network/parts';
import { randomId } from '../../platform/randomId';
import { equal } from '../../records/values';

/** What a page asks for when it opens. */
export interface PageRequest {
  /** The route: "/product". */
  readonly path: string;
  /** The route with the query that it was opened with. It stands in the browser's address bar. */
  readonly address: string;
  readonly parameters: Texts;
  /** The parameters that hold hidden text. */
  readonly secretKeys?: readonly string[] | undefined;
  readonly introAnimation?: string | undefined;
}

export interface ThemeReference {
  readonly name: string | undefined;
  readonly mode: string | undefined;
}

export interface OpenPage extends PageRequest {
  readonly id: string;
  /** A page that is no longer valid loads again when it is next on top. */
  readonly valid: boolean;
  /** The theme that the backend wants for the page; the app's own when there is none. */
  readonly theme?: ThemeReference | undefined;
}

/** A dialog or sheet over the page below it. The way back closes it first. */
export interface Overlay {
  readonly id: string;
  readonly view: ReactNode;
  /** The way back leaves it open; only its own buttons close it. */
  readonly stays?: boolean | undefined;
  readonly onClose?: (() => void) | undefined;
}

export type Entry = OpenPage | Overlay;

export function isPage(entry: Entry): entry is OpenPage {
  return 'path' in entry;
}

/** Taps that follow each other faster than this are one tap with a trembling finger. */
const doubleTap = 600;

/** The open pages, with the dialogs and sheets over them, oldest first. One page is always open. */
export class Navigation {
  /** The routes of the bottom bar's tabs. The first page with such a bar sets them. */
  bottomBarRoutes: readonly string[] = [];
  private stack: readonly Entry[] = [];
  private readonly listeners = new Listeners();
  private lastOpening = { page: undefined as OpenPage | undefined, time: 0 };
  private pathBefore: string | undefined;

  get entries(): readonly Entry[] {
    return this.stack;
  }

  get pages(): readonly OpenPage[] {
    return this.stack.filter(isPage);
  }

  /** The page on top. */
  get current(): OpenPage | undefined {
    return this.stack.findLast(isPage);
  }

  find(id: string | undefined): OpenPage | undefined {
    return this.pages.find((page) => page.id === id);
  }

  /** The route that was on top before the latest page opened. */
  get previousPath(): string | undefined {
    return this.pathBefore;
  }

  readonly subscribe = (listener: Listener) => this.listeners.add(listener);

  push(request: PageRequest): void {
    this.open(request, this.stack);
  }

  /** The page takes the place of all others. */
  pushAlone(request: PageRequest): void {
    this.open(request, []);
  }

  /** The page takes the place of the latest one with this route and of all above it, but never of the first page. */
  pushInPlaceOf(path: string, request: PageRequest): void {
    const place = this.stack.findLastIndex((entry) => isPage(entry) && entry.path === path);
    this.open(request, place < 0 ? this.stack : this.stack.slice(0, Math.max(place, 1)));
  }

  /** Shows a dialog or sheet; the result closes it. */
  cover(overlay: Omit<Overlay, 'id'>): () => void {
    const id = randomId();
    this.change([...this.stack, { ...overlay, id }]);
    return () => this.close(id);
  }

  /** Closes what is on top: a dialog, a sheet or the page. */
  back(): void {
    const top = this.stack.at(-1);
    if (top) this.close(top.id);
  }

  /** Closes a page with what lies over it up to the next page, or a dialog or sheet alone. The only page stays. */
  close(id: string): void {
    const start = this.stack.findIndex((entry) => entry.id === id);
    const entry = this.stack[start];
    if (!entry || (isPage(entry) && this.pages.length === 1)) return;
    const next = this.stack.findIndex((other, index) => index > start && isPage(other));
    const end = !isPage(entry) ? start + 1 : next < 0 ? this.stack.length : next;
    this.change(this.stack.toSpliced(start, end - start));
  }

  /** Closes the dialogs and sheets over the page on top. */
  closeOverlays(): void {
    this.change(this.stack.slice(0, this.stack.findLastIndex(isPage) + 1));
  }

  /** Leaves the first page and the one on top. */
  closeBetween(): void {
    const top = this.stack.findLastIndex(isPage);
    if (top > 0) this.change([...this.stack.slice(0, 1), ...this.stack.slice(top)]);
  }

  /** All pages load again when they are next on top, or all but the one on top. */
  invalidate({ keepTop }: { readonly keepTop: boolean }): void {
    const top = this.current;
    this.change(
      this.stack.map((entry) => (isPage(entry) && !(keepTop && entry === top) ? { ...entry, valid: false } : entry)),
    );
  }

  update(id: string, changes: Partial<Pick<OpenPage, 'parameters' | 'theme' | 'valid'>>): void {
    this.change(this.stack.map((entry) => (entry.id === id && isPage(entry) ? { ...entry, ...changes } : entry)));
  }

  /** The browser's buttons lead to these entries. */
  show(entries: readonly Entry[]): void {
    const staying = this.stack.findIndex((entry) => !isPage(entry) && entry.stays && !entries.includes(entry));
    if (staying < 0) this.change(entries);
    else this.listeners.tell();
  }

  private open(request: PageRequest, below: readonly Entry[]): void {
    const { page, time } = this.lastOpening;
    const asked = { path: request.path, parameters: request.parameters };
    const again = page && this.current?.id === page.id && Date.now() - time < doubleTap;
    if (again && equal(asked, { path: page.path, parameters: page.parameters })) return;
    const opened = { ...request, id: randomId(), valid: true };
    this.lastOpening = { page: opened, time: Date.now() };
    this.pathBefore = this.current?.path ?? this.pathBefore;
    this.change([...below, opened]);
  }

  private change(entries: readonly Entry[]): void {
    const closed = this.stack.filter((entry) => !entries.some(({ id }) => id === entry.id));
    this.stack = entries;
    this.listeners.tell();
    for (const entry of closed) if (!isPage(entry)) entry.onClose?.();
  }
}
