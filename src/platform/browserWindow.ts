/** Functions that change what the phone shows around a page: status bar, window title, keyboard. */

/** Colours the phone's status bar, if the app is installed. `color` is any CSS colour. */
export function setStatusBarColor(color: string): void {
  setContent(findOrCreateMetaTag('theme-color'), color);
}

/**
 * Sets the title in the phone's list of apps and in the browser history. If `name` is empty, uses the app's own name.
 */
export function setWindowTitleOrDefault(name: string): void {
  appName ??= document.title;
  const title = name || appName;
  if (document.title !== title) document.title = title;
}

let appName: string | undefined;

/** Sets the page's `lang` and its writing direction. */
export function setDocumentLanguageAndDirection(language: string): void {
  const page = document.documentElement;
  page.lang = language.replaceAll('_', '-');
  page.dir = /^(ar|fa|he|iw|ur)\b/.test(page.lang) ? 'rtl' : 'ltr';
}

/** Closes the window of an installed app. A browser tab can't be closed by script, so there the function throws. */
export function closeWindowOrThrow(): void {
  close();
  if (!closed) throw new Error("The browser doesn't let the app close its window.");
}

/** Sets what happens when the keyboard opens: either the page shrinks, or the keyboard covers a part of the page. */
export function setKeyboardMode(resizesPage: boolean): void {
  pageResizes = resizesPage;
  updateKeyboardMode();
}

/**
 * Makes the page shrink when the keyboard opens. Call this when a dialog or tray opens, and call the returned function
 * when it closes.
 */
export function resizePageForKeyboard(): () => void {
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
  const viewport = findOrCreateMetaTag('viewport');
  const otherSettings = viewport.content.replace(/,? *interactive-widget=[\w-]*/, '');
  const mode = pageResizes || openOverlays > 0 ? 'resizes-content' : 'overlays-content';
  setContent(viewport, `${otherSettings}, interactive-widget=${mode}`);
}

/**
 * Doesn't touch a meta tag that already has this content, because the browser would lay out the page again even if
 * nothing changes.
 */
function setContent(tag: HTMLMetaElement, content: string): void {
  if (tag.content !== content) tag.content = content;
}

/**
 * Calls `report` with true while the keyboard is open, and with false while it is closed. A focused field doesn't
 * mean that the keyboard is open: the phone's back button closes the keyboard, but the field keeps the focus.
 */
export function reportKeyboardNowAndOnResize(report: (isOpen: boolean) => void): void {
  let isOpen = false;
  let width = 0;
  /** The height of the window without a keyboard: the largest one since the phone was rotated. */
  let fullHeight = 0;
  const update = () => {
    const isRotated = innerWidth !== width;
    width = innerWidth;
    // An open keyboard stays open when the phone is rotated. The new full height can't be measured then.
    if (isRotated) fullHeight = isOpen ? estimateFullHeight() : 0;
    fullHeight = Math.max(fullHeight, innerHeight);
    isOpen = innerHeight < fullHeight - minKeyboardHeight;
    report(isOpen);
  };
  addEventListener('resize', update);
  update();
}

/**
 * Estimates the height that the window would have without a keyboard. The browser's toolbars take a part of the screen,
 * but never more than the smallest keyboard.
 */
function estimateFullHeight(): number {
  return screen.height - minKeyboardHeight;
}

/**
 * The height of the smallest keyboard, in pixels. If the window's height changes by less, the cause is not the
 * keyboard, but the browser's toolbars, which appear and disappear while scrolling.
 */
const minKeyboardHeight = 100;

/** Closes the keyboard when the user drags the page, but not when the user drags within the text field itself. */
export function closeKeyboardOnDrag({ target }: Pick<Event, 'target'>): void {
  const field = document.activeElement;
  if (field !== target && field instanceof HTMLElement && field.matches('input, textarea')) field.blur();
}

function findOrCreateMetaTag(name: string): HTMLMetaElement {
  const existingTag = document.querySelector<HTMLMetaElement>(`meta[name="${name}"]`);
  if (existingTag) return existingTag;
  const newTag = document.createElement('meta');
  newTag.name = name;
  document.head.append(newTag);
  return newTag;
}
