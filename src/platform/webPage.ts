import { isRecent } from './isRecent';

interface WebPageOptions {
  readonly url: URL;
  /** The hosts whose pages may be shown. */
  readonly allowedHosts: readonly string[];
  /** Called before a page of the app's own origin navigates to another URL. Returning false prevents the navigation. */
  readonly mayNavigateTo: (address: string) => boolean;
  /** Called when a page has loaded. The URL is undefined for pages of other origins, because browsers hide it. */
  readonly onLoad: (address: string | undefined) => void;
  /** Called when a page could not load because the phone is offline. It is requested again when the phone is online. */
  readonly onOffline: () => void;
  readonly onMessage: (data: unknown, origin: string) => void;
  /** Called when the frame is empty because its page has navigated to a host that isn't allowed. */
  readonly onRefused: () => void;
}

/**
 * Shows a web page in an iframe, so that the page can neither access the app nor replace it. A second iframe around the
 * first one has a content security policy: with it, the browser blocks all hosts that aren't allowed, even after
 * redirects.
 */
export class WebPage {
  private readonly pageFrame: HTMLIFrameElement;
  /** Whether the next page to load is the first one or a reload. Neither adds an entry to the browser's history. */
  private isFirstLoadOrReload = true;
  /** The URL of the page in the frame, if it has the app's own origin. */
  private sameOriginUrl: string | undefined;
  /** When a page last tried to open a host that isn't allowed, in milliseconds since 1970. */
  private blockedAt = 0;
  /** How many steps the shopper can go back within the frame. It is an estimate for pages of other origins. */
  private backSteps = 0;
  private historyLength = history.length;

  constructor(
    private readonly outerFrame: HTMLIFrameElement,
    private readonly options: WebPageOptions,
  ) {
    this.pageFrame = document.createElement('iframe');
    outerFrame.addEventListener('load', () => this.addPageIframeAndStartLoading(), { once: true });
    const sources = options.allowedHosts.flatMap((host) =>
      /^[\w.-]+$/.test(host) ? [`http://${host}:*`, `https://${host}:*`] : [],
    );
    outerFrame.srcdoc = `<!doctype html><meta http-equiv="Content-Security-Policy" content="frame-src ${sources.join(' ')}">
      <style>body { margin: 0 } iframe:not([hidden]) { display: block; width: 100%; height: 100vh; border: 0 }</style>`;
  }

  /** Goes back one step within the frame. Does nothing on the first page. */
  goBack(): void {
    if (this.sameOriginWindow?.navigation?.canGoBack || this.backSteps > 0) history.back();
    // Some browsers have no history entry for the page before the blocked one.
    else if (isBlockedPage(this.sameOriginWindow)) this.loadInitialUrl();
  }

  /**
   * Reloads the page. If the page is from another origin, its current URL is unknown, so the first page is loaded
   * instead.
   */
  readonly reload = (): void => {
    this.isFirstLoadOrReload = true;
    if (this.sameOriginUrl) this.pageFrame.contentWindow?.location.reload();
    else this.loadInitialUrl();
  };

  loadInitialUrl(): void {
    this.pageFrame.contentWindow?.location.replace(this.options.url);
  }

  /**
   * Runs a script on a copy of the page, and returns its result. Returns undefined for pages of other origins. In the
   * page itself, the script could read the shopper's data and send requests, because it would have the rights of the
   * app.
   */
  evaluateInSandboxedCopy(script: string): Promise<string> | undefined {
    const page = this.pageFrame.contentDocument;
    const outerWindow = this.outerFrame.contentWindow;
    if (!page || !outerWindow) return undefined;
    const copy = page.documentElement.cloneNode(true) as HTMLElement;
    for (const element of copy.querySelectorAll('meta')) element.remove();
    return runInSandbox(script, copy.innerHTML, outerWindow);
  }

  /** Adds the frame of the page to the outer frame, and starts to load the page. */
  private addPageIframeAndStartLoading(): void {
    const { pageFrame, outerFrame, options } = this;
    const { contentWindow: outerWindow, contentDocument: outerDocument } = outerFrame;
    if (!outerWindow || !outerDocument) return;
    pageFrame.title = outerFrame.title;
    pageFrame.sandbox.value = 'allow-scripts allow-forms allow-same-origin';
    pageFrame.src = options.url.href;
    pageFrame.addEventListener('load', () => this.showLoadedPageOrReportProblem());
    outerWindow.addEventListener('message', ({ source, data, origin }) => {
      if (source === pageFrame.contentWindow) options.onMessage(data, origin);
    });
    // The browser reports here that the page has tried to open a host that isn't allowed.
    outerDocument.addEventListener('securitypolicyviolation', () => this.replaceBlockedPage());
    outerDocument.body.append(pageFrame);
  }

  /**
   * Replaces a blocked page, for which the browser shows an error, with the last page of the app's own origin. If there
   * is no such page, or if it has just redirected to the blocked host again, the frame stays empty.
   */
  private replaceBlockedPage(): void {
    const isRepeated = isRecent(this.blockedAt, 3000);
    this.blockedAt = Date.now();
    const lastPage = isRepeated ? undefined : this.sameOriginUrl;
    this.pageFrame.contentWindow?.location.replace(lastPage ?? blockedPageUrl);
  }

  /** The window of the page, if it has the app's own origin. */
  private get sameOriginWindow(): Window | null {
    return this.pageFrame.contentDocument && this.pageFrame.contentWindow;
  }

  /**
   * Called when the frame has loaded something: the browser's error page, the empty page in place of a blocked one, or
   * a page of an allowed host. The shopper sees only a page of an allowed host.
   */
  private showLoadedPageOrReportProblem(): void {
    const page = this.sameOriginWindow;
    const content = identifyContent(page);
    this.pageFrame.hidden = content !== 'page';
    if (content === 'error page') {
      this.reportOfflineAndReloadWhenOnline();
      return;
    }
    // The shopper may have loaded the page again before the phone reported that it is online.
    removeEventListener('online', this.reload);
    this.countBackStepsAfterLoad();
    if (content === 'page') this.confinePageAndReportLoad(page);
    else this.handleBlockedPage();
  }

  /** Doesn't change `sameOriginUrl`, because it tells `reload` whether the same page can be requested again. */
  private reportOfflineAndReloadWhenOnline(): void {
    addEventListener('online', this.reload, { once: true });
    this.options.onOffline();
  }

  private handleBlockedPage(): void {
    this.sameOriginUrl = undefined;
    this.options.onRefused();
  }

  /** `page` is the window of the page, or null if the page has another origin. */
  private confinePageAndReportLoad(page: Window | null): void {
    this.sameOriginUrl = page?.location.href;
    if (page) this.keepNavigationInFrameAndAllowedUrls(page);
    this.options.onLoad(this.sameOriginUrl);
  }

  /**
   * Adds a step if the history has become longer: the shopper has opened another page in the frame. Otherwise the
   * shopper has gone back, and a step is removed.
   */
  private countBackStepsAfterLoad(): void {
    const hasNewEntry = history.length > this.historyLength;
    this.historyLength = history.length;
    if (!this.isFirstLoadOrReload) this.backSteps = Math.max(0, this.backSteps + (hasNewEntry ? 1 : -1));
    this.isFirstLoadOrReload = false;
  }

  /**
   * Opens links and forms of the page in its frame, and only if `mayNavigateTo` allows their URL. This only works for
   * pages of the app's own origin, because browsers give no access to other pages.
   */
  private keepNavigationInFrameAndAllowedUrls({ document, navigation }: Window): void {
    for (const event of ['click', 'submit']) document.addEventListener(event, openInSameFrame, true);
    navigation?.addEventListener('navigate', (event) => {
      const { url } = event.destination;
      // Don't block the empty page: the app itself opens it in place of a blocked page.
      if (!event.cancelable || url === blockedPageUrl) return;
      if (!this.options.mayNavigateTo(url)) event.preventDefault();
    });
  }
}

/** Makes links and forms open in the frame of their page, even if they would open in a new tab or replace the app. */
function openInSameFrame({ target }: Event): void {
  const element = (target as Element).closest<HTMLAnchorElement | HTMLFormElement>('a, area, form');
  if (element && /^_(blank|parent|top)$/i.test(element.target)) element.target = '_self';
}

/**
 * Shows a page in a hidden frame, runs a script there, and returns the script's result. The frame is sandboxed, so the
 * script doesn't have the rights of the app.
 */
function runInSandbox(script: string, page: string, outerWindow: Window): Promise<string> {
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.sandbox.value = 'allow-scripts';
  frame.src = `${import.meta.env.BASE_URL}page_copy.html`;
  frame.onload = () => frame.contentWindow?.postMessage({ page, script }, '*');
  return new Promise((resolve, reject) => {
    const handleResult = ({ source, data }: MessageEvent) => {
      if (source !== frame.contentWindow) return;
      outerWindow.removeEventListener('message', handleResult);
      frame.remove();
      if (data.fault === undefined) resolve(data.found);
      else reject(new Error(data.fault));
    };
    outerWindow.addEventListener('message', handleResult);
    outerWindow.document.body.append(frame);
  });
}

/** The URL of the empty page that replaces a blocked one. */
const blockedPageUrl = 'about:blank';

function isBlockedPage(page: Window | null): boolean {
  return page?.location.href === blockedPageUrl;
}

/** Returns what a frame shows. `page` is the window of the frame, or null if the content has another origin. */
function identifyContent(page: Window | null): 'page' | 'empty page' | 'error page' {
  if (isBlockedPage(page)) return 'empty page';
  // Without a network, the browser shows an error page. That page has an origin of its own, so `page` is null.
  return page || navigator.onLine ? 'page' : 'error page';
}
