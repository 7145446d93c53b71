/** What the phone shows around a page. */

/** The status bar takes this colour when the app is installed. `color` is written as in style sheets. */
export function setStatusBarColor(color: string): void {
  setContent(metaTag('theme-color'), color);
}

/** The window's name in the phone's list of apps and in the browser's history; the app's own for a page without one. */
export function setWindowTitle(name: string): void {
  appName ??= document.title;
  const title = name || appName;
  if (document.title !== title) document.title = title;
}

let appName: string | undefined;

/** Tells the browser the app's language, which also says from where to where it is read. */
export function setDocumentLanguage(language: string): void {
  const page = document.documentElement;
  page.lang = language.replaceAll('_', '-');
  page.dir = /^(ar|fa|he|iw|ur)\b/.test(page.lang) ? 'rtl' : 'ltr';
}

/** Only an installed app has a window of its own to close. */
export function closeWindow(): void {
  close();
  if (!closed) throw new Error("The browser doesn't let the app close its window.");
}

/** While the keyboard shows, a page either gets lower or is covered by it. */
export function setPageResizesForKeyboard(resizes: boolean): void {
  pageResizes = resizes;
  updateKeyboardMode();
}

/** What lies over a page is never covered by the keyboard. Gives back how to end that. */
export function keepOverlayAboveKeyboard(): () => void {
  openOverlays++;
  updateKeyboardMode();
  return () => {
    openOverlays--;
    updateKeyboardMode();
  };
}

let pageResizes = true;
let openOverlays = 0;

function updateKeyboardMode(): void {
  const viewport = metaTag('viewport');
  const rest = viewport.content.replace(/,? *interactive-widget=[\w-]*/, '');
  const widget = pageResizes || openOverlays > 0 ? 'resizes-content' : 'overlays-content';
  setContent(viewport, `${rest}, interactive-widget=${widget}`);
}

/** The browser acts on each text, up to laying out the page anew, even when it is the same. */
function setContent(tag: HTMLMetaElement, content: string): void {
  if (tag.content !== content) tag.content = content;
}

/**
 * Marks the page with `data-typing` while the window is as low as a keyboard makes it. Whoever puts that away with the
 * phone's own button is still in the field.
 */
export function markPageWhileKeyboardIsOpen(): void {
  let [width, highest] = [0, 0];
  const root = document.documentElement;
  const follow = () => {
    // A phone that is turned keeps its keyboard open, and only the screen tells how high the window would be without.
    if (innerWidth !== width) {
      [width, highest] = [innerWidth, root.hasAttribute('data-typing') ? screen.height - minKeyboardHeight : 0];
    }
    highest = Math.max(highest, innerHeight);
    root.toggleAttribute('data-typing', innerHeight < highest - minKeyboardHeight);
  };
  addEventListener('resize', follow);
  follow();
}

/** The browser's own bars, which come and go, are lower, in pixels. */
const minKeyboardHeight = 100;

/** For a finger that drags `target`: the field that it types into gives up the keyboard, unless it is dragged itself. */
export function hideKeyboardUnlessDragged(target: EventTarget): void {
  const field = document.activeElement;
  if (field !== target && field instanceof HTMLElement && field.matches('input, textarea')) field.blur();
}

function metaTag(name: string): HTMLMetaElement {
  const found = document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`);
  if (found) return found;
  const tag = document.createElement('meta');
  tag.name = name;
  document.head.append(tag);
  return tag;
}
