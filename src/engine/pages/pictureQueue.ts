import { createContext } from 'react';

/**
 * Loads the images of a page when they come near the screen, with a limit for how many load at the same time. The next
 * image starts when one has loaded, has failed or was removed from the page.
 */
export class PictureQueue {
  /** The images that are on the page now, each with its request. */
  private readonly requests = new Map<Element, Request>();
  /** The images near the screen that haven't started to load, with the sizes at which they are drawn. */
  private readonly waiting = new Map<HTMLImageElement, DrawnSize>();
  /** The images that are loading. Each has a timer: when it ends, the queue stops waiting for the image. */
  private readonly loading = new Map<HTMLImageElement, Timer>();
  /** One observer for each scroll container. */
  private readonly observers = new Map<Element | null, IntersectionObserver>();
  private isFinished = false;

  constructor(
    /** The maximum number of images that load at the same time. With 0 or less there is no limit. */
    private readonly limit: number,
    /** Called whenever no image is left to load. */
    private readonly onFinished: () => void = () => {},
  ) {}

  /** Calls `onFinished` for a page without images. Call this after the page was drawn for the first time. */
  notifyFinishedIfNoPictures(): void {
    if (this.requests.size === 0) this.updateFinished();
  }

  /**
   * Loads the image once it is near the screen and fewer images are loading than the limit allows. Returns a function
   * that cancels the request.
   */
  queueWhenNearScreen(picture: HTMLImageElement, createUrl: Request['createUrl']): () => void {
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

  /**
   * Each scroll container needs its own observer. With the whole screen as `root`, the margins wouldn't apply inside
   * the container, so its images would load too late.
   */
  private getOrCreateObserver(picture: Element): IntersectionObserver {
    const root = picture.closest('main');
    const observer =
      this.observers.get(root) ?? new IntersectionObserver(this.handleIntersections, { root, ...loadAheadMargins });
    this.observers.set(root, observer);
    return observer;
  }

  /** Called when images have come near the visible part of the page, or have moved away from it. */
  private readonly handleIntersections = (entries: readonly IntersectionObserverEntry[]): void => {
    for (const { target, isIntersecting } of entries) {
      const picture = target as HTMLImageElement;
      if (isIntersecting && this.requests.has(picture)) {
        // The sizes in the observer's entries are wrong while the page opens, because its animation scales them.
        this.waiting.set(picture, { width: picture.offsetWidth, height: picture.offsetHeight });
      } else this.waiting.delete(picture);
    }
    // Change the images only after all sizes have been read. Otherwise, the browser would calculate the layout of the
    // page again for each image.
    for (const picture of this.waiting.keys()) picture.dataset.state = 'loading';
    this.loadNext();
  };

  /** Starts to load waiting images until the limit is reached. */
  private readonly loadNext = (): void => {
    for (const [picture, size] of this.waiting) {
      if (this.limit > 0 && this.loading.size >= this.limit) break;
      const request = this.requests.get(picture);
      this.waiting.delete(picture);
      request?.observer.unobserve(picture);
      this.load(picture, request?.createUrl(size) ?? '');
    }
    this.updateFinished();
  };

  /** Calls `onFinished` once each time the last image has finished loading and no other image is waiting. */
  private updateFinished(): void {
    const isFinished = this.waiting.size + this.loading.size === 0;
    if (isFinished && !this.isFinished) this.onFinished();
    this.isFinished = isFinished;
  }

  private load(picture: HTMLImageElement, url: string): void {
    picture.src = url;
    // If the image is in the browser's memory cache, it is complete at once, and appears without fading in.
    if (picture.complete) {
      delete picture.dataset.state;
      return;
    }
    const handleEnd = () => {
      // The grey placeholder of the image also disappears if the image fails to load.
      picture.dataset.state = 'loaded';
      this.removeAndLoadNext(picture);
    };
    picture.onload = handleEnd;
    picture.onerror = handleEnd;
    // After `slowPictureMs`, a slow image no longer counts towards the limit, so that the next image can start.
    const timer = setTimeout(() => this.removeAndLoadNext(picture), slowPictureMs);
    this.loading.set(picture, timer);
  }

  /** Removes an image from the queue, so that the next one can start. Does nothing if it was removed before. */
  private removeAndLoadNext(picture: HTMLImageElement): void {
    clearTimeout(this.loading.get(picture));
    const wasInQueue = this.waiting.delete(picture) || this.loading.delete(picture);
    // Load the next image only after the current task. When a page closes, its images are removed one by one in the
    // same task, and removing one must not start loading another that is about to be removed.
    if (wasInQueue) queueMicrotask(this.loadNext);
  }
}

/** The size at which an image is drawn, in CSS pixels. */
interface DrawnSize {
  readonly width: number;
  readonly height: number;
}

interface Request {
  createUrl(size: DrawnSize): string;
  readonly observer: IntersectionObserver;
}

type Timer = ReturnType<typeof setTimeout>;

/**
 * Images start to load when they are less than 1200 px above or below the visible part of the page (the two margins add
 * up: 800 + 400), or less than 400 px beside the visible part of a carousel.
 */
const loadAheadMargins = { rootMargin: '800px 0px', scrollMargin: '400px' };

/** After this time, an image that is still loading no longer keeps other images waiting. */
const slowPictureMs = 10_000;

/** The queue that loads the images of the current page. */
export const PictureQueueContext = createContext(new PictureQueue(5));
