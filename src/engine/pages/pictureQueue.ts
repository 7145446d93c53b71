import { createContext } from 'react';

/**
 * Loads a page's network pictures when they come near the screen, so many at a time. A picture that has come, has
 * failed or has left the page makes room for the next one.
 */
export class PictureQueue {
  private readonly requests = new Map<Element, Request>();
  private readonly waiting = new Map<HTMLImageElement, Box>();
  private readonly loading = new Map<HTMLImageElement, Timer>();
  private readonly observers = new Map<Element | null, IntersectionObserver>();
  private isFinished = false;

  constructor(
    /** 0 or less: as many as the browser likes. */
    private readonly limit: number,
    /** Runs each time that no picture is waited for any more. */
    private readonly onFinished: () => void = () => {},
  ) {}

  /** For the page's first frame: a page without network pictures has nothing to wait for. */
  finishIfEmpty(): void {
    if (this.requests.size === 0) this.loadNext();
  }

  /** Gives the element its picture when its turn comes; the result takes the request back. */
  add(picture: HTMLImageElement, createUrl: Request['createUrl']): () => void {
    const observer = this.getOrCreateObserver(picture);
    this.requests.set(picture, { createUrl, observer });
    observer.observe(picture);
    return () => {
      this.requests.delete(picture);
      observer.unobserve(picture);
      if (this.loading.has(picture)) picture.removeAttribute('src');
      this.removeAndLoadNext(picture);
    };
  }

  /** Only an observer of the scroller itself looks ahead in it, and that one doesn't see the page's bars. */
  private getOrCreateObserver(picture: Element): IntersectionObserver {
    const root = picture.closest('main');
    const observer =
      this.observers.get(root) ?? new IntersectionObserver(this.updateWaiting, { root, ...loadAheadMargins });
    this.observers.set(root, observer);
    return observer;
  }

  private readonly updateWaiting = (entries: readonly IntersectionObserverEntry[]): void => {
    for (const { target, isIntersecting } of entries) {
      const picture = target as HTMLImageElement;
      if (isIntersecting && this.requests.has(picture)) {
        // Not the entry's own measures: they shrink and grow with a page that is just opening.
        this.waiting.set(picture, { width: picture.offsetWidth, height: picture.offsetHeight });
      } else this.waiting.delete(picture);
    }
    for (const picture of this.waiting.keys()) picture.dataset.state = 'loading';
    this.loadNext();
  };

  private readonly loadNext = (): void => {
    for (const [picture, box] of this.waiting) {
      if (this.limit > 0 && this.loading.size >= this.limit) break;
      const request = this.requests.get(picture);
      this.waiting.delete(picture);
      request?.observer.unobserve(picture);
      this.load(picture, request?.createUrl(box) ?? '');
    }
    const finished = this.waiting.size + this.loading.size === 0;
    if (finished && !this.isFinished) this.onFinished();
    this.isFinished = finished;
  };

  private load(picture: HTMLImageElement, url: string): void {
    picture.src = url;
    // What the browser still has in memory is there at once.
    if (picture.complete) {
      delete picture.dataset.state;
      return;
    }
    const timer = setTimeout(() => this.removeAndLoadNext(picture), slowPictureMs);
    this.loading.set(picture, timer);
    picture.onload = picture.onerror = () => {
      picture.dataset.state = 'loaded';
      this.removeAndLoadNext(picture);
    };
  }

  /** The next one waits until all have left that go in the same moment, as when a page closes. */
  private removeAndLoadNext(picture: HTMLImageElement): void {
    clearTimeout(this.loading.get(picture));
    if (this.waiting.delete(picture) || this.loading.delete(picture)) queueMicrotask(this.loadNext);
  }
}

/** How large a picture is drawn, in pixels of the page. */
interface Box {
  readonly width: number;
  readonly height: number;
}

interface Request {
  createUrl(box: Box): string;
  readonly observer: IntersectionObserver;
}

type Timer = ReturnType<typeof setTimeout>;

/** A good screen ahead of the shopper: 1200 px in the page, to which both margins add up, and 400 px in a carousel. */
const loadAheadMargins = { rootMargin: '800px 0px', scrollMargin: '400px' };

/** A picture that takes so many milliseconds goes on loading, but no longer keeps others waiting. */
const slowPictureMs = 10_000;

/** The queue of the page around a picture. */
export const PictureQueueContext = createContext(new PictureQueue(5));
