/** What has the focus, and how to find what takes its place when the page comes anew. */
interface FocusedPlace {
  readonly element: Element | null;
  readonly name: string | undefined;
  /** A list may hold several of one name. */
  readonly index: number;
}

/** What shoppers type in. */
export const textFieldSelector = 'input:not([type=checkbox], [type=radio], [type=range]), textarea';

export function isTyping(): boolean {
  return document.activeElement?.matches(textFieldSelector) ?? false;
}

export function captureFocus(): FocusedPlace {
  const element = document.activeElement;
  const name = element?.closest<HTMLElement>('[data-testid]')?.dataset.testid;
  return { element, name, index: element && name ? findFocusableIn(name).indexOf(element) : -1 };
}

/**
 * Gives the focus back to where it was, unless something else has it. The answer to what the shopper has chosen may bring
 * the page anew, even later: then the control of the same name gets it, until the shopper goes on.
 */
export function restoreFocus({ element, name, index }: FocusedPlace, page: Element): void {
  let current = element;
  const give = () => {
    if (!isFocusLost()) return;
    if (!current?.isConnected && name) current = findFocusableIn(name)[index] ?? null;
    if (current instanceof HTMLElement) current.focus({ preventScroll: true });
  };
  give();
  if (index < 0) return;
  const observer = new MutationObserver(give);
  observer.observe(page, { childList: true, subtree: true });
  const going = new AbortController();
  page.addEventListener('focusin', give, { signal: going.signal });
  for (const step of ['pointerdown', 'keydown']) {
    const end = () => {
      observer.disconnect();
      going.abort();
    };
    addEventListener(step, end, { capture: true, signal: going.signal });
  }
}

/** A page that comes anew begins at its top. */
function isFocusLost(): boolean {
  const focused = document.activeElement;
  return !focused || focused.matches('body, main, [inert], [inert] *');
}

function findFocusableIn(name: string): Element[] {
  const focusable = 'button, a, input, textarea, select, [tabindex]';
  const named = `[data-testid="${CSS.escape(name)}"]`;
  return [...document.querySelectorAll(`${named}:is(${focusable}), ${named} :is(${focusable})`)];
}

/** Whoever has pressed a button that the answer replaces goes on at its successor, and hears what that is. */
export function moveFocusToReplacements(page: HTMLElement): () => void {
  let focused: Element | undefined;
  /** Where it stands in each element around it, from the innermost. */
  let places: readonly { readonly around: Element; readonly index: number }[] = [];
  const remember = ({ target }: FocusEvent) => {
    focused = target as Element;
    const found: (typeof places)[number][] = [];
    for (let inner = focused; inner !== page && inner.parentElement; inner = inner.parentElement) {
      found.push({ around: inner.parentElement, index: [...inner.parentElement.children].indexOf(inner) });
    }
    places = found;
  };
  const observer = new MutationObserver(() => {
    if (!focused || focused.isConnected || document.activeElement !== document.body) return;
    const { localName, name } = focused as HTMLInputElement;
    focused = undefined;
    // Whoever types goes on typing where a new page has the field.
    const field = name && page.querySelector(`${localName}:is(input, textarea)[name="${CSS.escape(name)}"]`);
    if (field && focusElement(field, true)) return;
    const place = places.find(({ around }) => around.isConnected);
    if (!place) return;
    const successor = place.around.children[place.index];
    const isSaid = Boolean(successor?.textContent);
    focusElement(findLastButton(successor) ?? (isSaid ? successor : (findLastButton(place.around) ?? place.around)));
  });
  page.addEventListener('focusin', remember);
  observer.observe(page, { childList: true, subtree: true });
  return () => {
    observer.disconnect();
    page.removeEventListener('focusin', remember);
  };
}

/** The last one goes on with what was begun: "+" after "Add". A field would call up the keyboard. */
function findLastButton(place: Element | undefined): HTMLElement | undefined {
  if (place?.matches('button')) return place as HTMLElement;
  return [...(place?.querySelectorAll<HTMLElement>('button:enabled') ?? [])].at(-1);
}

/** False when it is gone, or can't have the focus any more. */
export function focusElement(element: Element | null | undefined, mayOpenKeyboard = false): boolean {
  // A field would call up the keyboard, so that which is around it takes its place.
  const place = !mayOpenKeyboard && element?.matches('input, textarea') ? element.parentElement : element;
  if (!(place instanceof HTMLElement) || place === document.body) return false;
  if (place.tabIndex < 0) place.tabIndex = -1;
  place.focus({ preventScroll: true });
  return document.activeElement === place;
}

/**
 * Keeps how far a part of the screen is scrolled, and what has the focus in it. The result brings the same part there when
 * it has been drawn anew, at once and without a motion.
 */
export function captureScrollAndFocus(part: Element): () => void {
  const all = [...part.querySelectorAll('*')];
  const scrolled = all.map(({ scrollTop: top, scrollLeft: left }) => ({ top, left }));
  const { activeElement } = document;
  return () => {
    for (const motion of part.getAnimations({ subtree: true })) if (motion instanceof CSSTransition) motion.finish();
    for (const [index, element] of [...part.querySelectorAll('*')].entries()) {
      const { top = 0, left = 0 } = scrolled[index] ?? {};
      if (top !== 0 || left !== 0) element.scrollTo({ top, left, behavior: 'instant' });
      if (all[index] === activeElement && element.tagName === activeElement?.tagName) focusElement(element, true);
    }
  };
}
