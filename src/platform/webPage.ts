import { isRecent } from './clock';

interface WebPageOptions {
  readonly address: URL;
  /** The hosts whose pages may be shown. */
  readonly hosts: readonly string[];
  /** The page is about to lead to another address. False keeps it where it is. Only the app's own pages tell. */
  readonly mayOpen: (address: string) => boolean;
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
  private readonly page: HTMLIFrameElement;
  private hasCome = false;
  private isReloading = false;
  /** The page of the app's own that is shown. */
  private ownPage: string | undefined;
  /** When a page of the app's own last led to a host that may not be shown. */
  private refusedAt = 0;
  /** How many steps of the browser's way back lie within the page, as far as can be told of pages of others. */
  private steps = 0;
  private historyLength = history.length;

  constructor(
    private readonly place: HTMLIFrameElement,
    private readonly options: WebPageOptions,
  ) {
    this.page = document.createElement('iframe');
    place.addEventListener('load', () => this.open(), { once: true });
    const sources = options.hosts.flatMap((host) =>
      /^[\w.-]+$/.test(host) ? [`http://${host}:*`, `https://${host}:*`] : [],
    );
    place.srcdoc = `<!doctype html><meta http-equiv="Content-Security-Policy" content="frame-src ${sources.join(' ')}">
      <style>body { margin: 0 } iframe:not([hidden]) { display: block; width: 100%; height: 100vh; border: 0 }</style>`;
  }

  /** One step back within the page; nothing at its beginning. */
  back(): void {
    if (this.own?.navigation?.canGoBack || this.steps > 0) history.back();
    // Some browsers have forgotten the page that led to a host that may not be shown.
    else if (this.isRefused) this.beginAnew();
  }

  /** Where the page is, only the app's own pages tell. Others begin anew. */
  reload(): void {
    this.isReloading = true;
    if (this.ownPage) this.page.contentWindow?.location.reload();
    else this.beginAnew();
  }

  beginAnew(): void {
    this.page.contentWindow?.location.replace(this.options.address);
  }

  /**
   * What a script finds on the page; nothing on pages of others. It sees a copy, in which it can reach neither the
   * shopper's data nor the network: in the page itself it would have the rights of the app.
   */
  find(script: string): Promise<string> | undefined {
    const page = this.page.contentDocument;
    const around = this.place.contentWindow;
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

  private open(): void {
    const { page, place, options } = this;
    const { contentWindow: around, contentDocument: policed } = place;
    if (!around || !policed) return;
    page.title = place.title;
    page.sandbox.value = 'allow-scripts allow-forms allow-same-origin';
    page.src = options.address.href;
    page.addEventListener('load', () => this.arrive());
    around.addEventListener('message', ({ source, data, origin }) => {
      if (source === page.contentWindow) options.onMessage(data, origin);
    });
    policed.addEventListener('securitypolicyviolation', () => {
      const isAgain = isRecent(this.refusedAt, 3000);
      this.refusedAt = Date.now();
      // The app's own pages stay where they are, unless they lead there by themselves.
      page.contentWindow?.location.replace((!isAgain && this.ownPage) || refused);
    });
    policed.body.append(page);
  }

  /** The window of the page, if it is the app's own. */
  private get own(): Window | null {
    return this.page.contentDocument && this.page.contentWindow;
  }

  private get isRefused(): boolean {
    return this.own?.location.href === refused;
  }

  private readonly askAgain = () => this.reload();

  private arrive(): void {
    const { own, isRefused } = this;
    const isMissing = !own && !navigator.onLine;
    // What the browser shows in its place is not for shoppers.
    this.page.hidden = isMissing || isRefused;
    if (isMissing) {
      addEventListener('online', this.askAgain, { once: true });
      this.options.onOffline();
      return;
    }
    removeEventListener('online', this.askAgain);
    const isFurther = history.length > this.historyLength;
    if (this.hasCome && !this.isReloading) this.steps = Math.max(0, this.steps + (isFurther ? 1 : -1));
    this.historyLength = history.length;
    this.hasCome = true;
    this.isReloading = false;
    this.ownPage = isRefused ? undefined : own?.location.href;
    if (own && !isRefused) this.follow(own);
    if (isRefused) this.options.onRefused();
    else this.options.onLoad(this.ownPage);
  }

  /** Only the app's own pages can be followed. */
  private follow({ document, navigation }: Window): void {
    // There are no other windows or tabs in which links and forms could open their pages.
    const stay = ({ target }: Event) => {
      const way = (target as Element).closest<HTMLAnchorElement | HTMLFormElement>('a, area, form');
      if (way && /^_(blank|parent|top)$/i.test(way.target)) way.target = '_self';
    };
    document.addEventListener('click', stay, true);
    document.addEventListener('submit', stay, true);
    navigation?.addEventListener('navigate', (event) => {
      const { url } = event.destination;
      if (event.cancelable && url !== refused && !this.options.mayOpen(url)) event.preventDefault();
    });
  }
}

/** Stands in the frame in place of a page that may not be shown. */
const refused = 'about:blank';
