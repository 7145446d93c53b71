import { isRecent } from './isRecent';

interface WebPageOptions {
  readonly url: URL;
  /** The hosts whose pages may be shown. */
  readonly allowedHosts: readonly string[];
  /** The page is about to lead to another address. False keeps it where it is. Only the app's own pages tell. */
  readonly mayNavigateTo: (address: string) => boolean;
  /** A page has come. The browser tells only of the app's own pages where they are. */
  readonly onLoad: (address: string | undefined) => void;
  /** No page could come, as the phone is offline. It is asked for again as soon as that is over. */
  readonly onOffline: () => void;
  readonly onMessage: (data: unknown, origin: string) => void;
  /** The page has led to a host that may not be shown. The way back leads to it again. */
  readonly onRefused: () => void;
}

/**
 * A web page in a frame. It keeps its own origin, and can neither reach into the app nor lead the shopper away from it.
 * Its frame stands in another one that holds nothing else but a policy: by that the browser itself refuses all other
 * hosts, wherever links and redirects lead.
 */
export class WebPage {
  private readonly pageFrame: HTMLIFrameElement;
  private hasLoaded = false;
  private isReloading = false;
  /** The page of the app's own that is shown. */
  private sameOriginUrl: string | undefined;
  /** When a page of the app's own last led to a host that may not be shown. */
  private refusedAt = 0;
  /** How many steps of the browser's way back lie within the page, as far as can be told of pages of others. */
  private historySteps = 0;
  private historyLength = history.length;

  constructor(
    private readonly outerFrame: HTMLIFrameElement,
    private readonly options: WebPageOptions,
  ) {
    this.pageFrame = document.createElement('iframe');
    outerFrame.addEventListener('load', () => this.createPageFrame(), { once: true });
    const sources = options.allowedHosts.flatMap((host) =>
      /^[\w.-]+$/.test(host) ? [`http://${host}:*`, `https://${host}:*`] : [],
    );
    outerFrame.srcdoc = `<!doctype html><meta http-equiv="Content-Security-Policy" content="frame-src ${sources.join(' ')}">
      <style>body { margin: 0 } iframe:not([hidden]) { display: block; width: 100%; height: 100vh; border: 0 }</style>`;
  }

  /** One step back within the page; nothing at its beginning. */
  goBack(): void {
    if (this.sameOriginWindow?.navigation?.canGoBack || this.historySteps > 0) history.back();
    // Some browsers have forgotten the page that led to a host that may not be shown.
    else if (this.isRefused) this.loadFirstPage();
  }

  /** Where the page is, only the app's own pages tell. Others begin anew. */
  reload(): void {
    this.isReloading = true;
    if (this.sameOriginUrl) this.pageFrame.contentWindow?.location.reload();
    else this.loadFirstPage();
  }

  loadFirstPage(): void {
    this.pageFrame.contentWindow?.location.replace(this.options.url);
  }

  /**
   * What a script finds on the page; nothing on pages of others. It sees a copy, in which it can reach neither the
   * shopper's data nor the network: in the page itself it would have the rights of the app.
   */
  evaluateOnCopy(script: string): Promise<string> | undefined {
    const page = this.pageFrame.contentDocument;
    const around = this.outerFrame.contentWindow;
    if (!page || !around) return undefined;
    const copy = page.documentElement.cloneNode(true) as HTMLElement;
    for (const element of copy.querySelectorAll('meta')) element.remove();
    const frame = document.createElement('iframe');
    frame.hidden = true;
    frame.sandbox.value = 'allow-scripts';
    frame.src = `${import.meta.env.BASE_URL}page_copy.html`;
    frame.onload = () => frame.contentWindow?.postMessage({ page: copy.innerHTML, script }, '*');
    return new Promise((resolve, reject) => {
      const listen = ({ source, data }: MessageEvent) => {
        if (source !== frame.contentWindow) return;
        around.removeEventListener('message', listen);
        frame.remove();
        if (data.fault === undefined) resolve(data.found);
        else reject(new Error(data.fault));
      };
      around.addEventListener('message', listen);
      around.document.body.append(frame);
    });
  }

  private createPageFrame(): void {
    const { pageFrame, outerFrame, options } = this;
    const { contentWindow: around, contentDocument: policed } = outerFrame;
    if (!around || !policed) return;
    pageFrame.title = outerFrame.title;
    pageFrame.sandbox.value = 'allow-scripts allow-forms allow-same-origin';
    pageFrame.src = options.url.href;
    pageFrame.addEventListener('load', () => this.handleLoad());
    around.addEventListener('message', ({ source, data, origin }) => {
      if (source === pageFrame.contentWindow) options.onMessage(data, origin);
    });
    policed.addEventListener('securitypolicyviolation', () => {
      const isAgain = isRecent(this.refusedAt, 3000);
      this.refusedAt = Date.now();
      // The app's own pages stay where they are, unless they lead there by themselves.
      pageFrame.contentWindow?.location.replace((!isAgain && this.sameOriginUrl) || refusedUrl);
    });
    policed.body.append(pageFrame);
  }

  /** The window of the page, if it is the app's own. */
  private get sameOriginWindow(): Window | null {
    return this.pageFrame.contentDocument && this.pageFrame.contentWindow;
  }

  private get isRefused(): boolean {
    return this.sameOriginWindow?.location.href === refusedUrl;
  }

  private readonly reloadWhenOnline = () => this.reload();

  private handleLoad(): void {
    const { sameOriginWindow, isRefused } = this;
    const isMissing = !sameOriginWindow && !navigator.onLine;
    // What the browser shows in its place is not for shoppers.
    this.pageFrame.hidden = isMissing || isRefused;
    if (isMissing) {
      addEventListener('online', this.reloadWhenOnline, { once: true });
      this.options.onOffline();
      return;
    }
    removeEventListener('online', this.reloadWhenOnline);
    const isFurther = history.length > this.historyLength;
    if (this.hasLoaded && !this.isReloading) this.historySteps = Math.max(0, this.historySteps + (isFurther ? 1 : -1));
    this.historyLength = history.length;
    this.hasLoaded = true;
    this.isReloading = false;
    this.sameOriginUrl = isRefused ? undefined : sameOriginWindow?.location.href;
    if (sameOriginWindow && !isRefused) this.keepNavigationInFrame(sameOriginWindow);
    if (isRefused) this.options.onRefused();
    else this.options.onLoad(this.sameOriginUrl);
  }

  /** Only the app's own pages can be followed. */
  private keepNavigationInFrame({ document, navigation }: Window): void {
    // There are no other windows or tabs in which links and forms could open their pages.
    const stay = ({ target }: Event) => {
      const way = (target as Element).closest<HTMLAnchorElement | HTMLFormElement>('a, area, form');
      if (way && /^_(blank|parent|top)$/i.test(way.target)) way.target = '_self';
    };
    document.addEventListener('click', stay, true);
    document.addEventListener('submit', stay, true);
    navigation?.addEventListener('navigate', (event) => {
      const { url } = event.destination;
      if (event.cancelable && url !== refusedUrl && !this.options.mayNavigateTo(url)) event.preventDefault();
    });
  }
}

/** Stands in the frame in place of a page that may not be shown. */
const refusedUrl = 'about:blank';
