/** The focused element, and how to find its replacement after the page was drawn anew. */
interface FocusedPlace {
  readonly element: Element | null;
  readonly name: string | undefined;
  /** The position among the focusable elements with the same `data-testid`, as a list may contain several of them. */
  readonly index: number;
}

/** Matches all elements in which shoppers type. */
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
 * Focuses the element again, unless another element has the focus.
 *
 * The response to a choice in a dialog may replace the page after the dialog has closed, and the focused element with
 * it. Then the element with the same name and position gets the focus. This ends with the next tap or key press.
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

/** Whether no control has the focus. `main` counts as none, because it gets the focus whenever a new page is drawn. */
function isFocusLost(): boolean {
  const focused = document.activeElement;
  return !focused || focused.matches('body, main, [inert], [inert] *');
}

function findFocusableIn(name: string): Element[] {
  const focusable = 'button, a, input, textarea, select, [tabindex]';
  const named = `[data-testid="${CSS.escape(name)}"]`;
  return [...document.querySelectorAll(`${named}:is(${focusable}), ${named} :is(${focusable})`)];
}

/**
 * Keeps the focus in place when a response replaces the focused element, such as an "Add" button that becomes "−", "+".
 * The replacement gets the focus, so that screen readers read it out. Returns a function that ends this.
 */
export function moveFocusToReplacements(page: HTMLElement): () => void {
  let focused: Element | undefined;
  /**
   * The ancestors of the focused element, from the innermost, each with the index of the child that contains the
   * element.
   */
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
    // Without this, the keyboard would close while the shopper types.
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

/**
 * Returns the last enabled button. After "Add" was replaced by "−" and "+", that is "+", which continues what the
 * shopper has begun. Text fields are left out, because focusing them would open the keyboard.
 */
function findLastButton(place: Element | undefined): HTMLElement | undefined {
  if (place?.matches('button')) return place as HTMLElement;
  return [...(place?.querySelectorAll<HTMLElement>('button:enabled') ?? [])].at(-1);
}

/** Focuses the element. Returns false when it has been removed or can't be focused. */
export function focusElement(element: Element | null | undefined, mayOpenKeyboard = false): boolean {
  // Focusing a text field would open the keyboard, so its parent gets the focus instead.
  const place = !mayOpenKeyboard && element?.matches('input, textarea') ? element.parentElement : element;
  if (!(place instanceof HTMLElement) || place === document.body) return false;
  if (place.tabIndex < 0) place.tabIndex = -1;
  place.focus({ preventScroll: true });
  return document.activeElement === place;
}

/**
 * Stores the scroll positions and the focus within an element. Returns a function that restores both after the element
 * was drawn anew. It also ends running transitions, so that the element doesn't slide in a second time.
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
