/** The focused element, and how to find its replacement after the page was drawn anew. */
interface FocusedElement {
  readonly element: Element | null;
  /**
   * Where to look for the element's replacement after the page has been redrawn. Undefined if the element can't be
   * found again, for example because it has no name.
   */
  readonly position?: NamedPosition;
}

/** The name of an element (its `data-testid`), and its index among all focusable elements with the same name. */
interface NamedPosition {
  readonly name: string;
  readonly index: number;
}

/** A CSS selector for all elements in which shoppers type. */
export const textFieldSelector = 'input:not([type=checkbox], [type=radio], [type=range]), textarea';

export function isTextFieldFocused(): boolean {
  return document.activeElement?.matches(textFieldSelector) ?? false;
}

export function captureFocusedElement(): FocusedElement {
  const element = document.activeElement;
  const name = element?.closest<HTMLElement>('[data-testid]')?.dataset.testid;
  if (!element || !name) return { element };
  const index = findFocusableIn(name).indexOf(element);
  return index < 0 ? { element } : { element, position: { name, index } };
}

/**
 * Gives the focus back to an element after a dialog has closed, unless another element has the focus. If the page was
 * replaced because of the choice in the dialog, focuses the element with the same name and position on the new page.
 * Keeps trying until the shopper taps or presses a key.
 */
export function restoreFocus({ element, position }: FocusedElement, page: Element): void {
  let target = element;
  const refocus = () => {
    if (!isFocusLost()) return;
    if (position && !target?.isConnected) target = findFocusableIn(position.name)[position.index] ?? null;
    if (target instanceof HTMLElement) target.focus({ preventScroll: true });
  };
  refocus();
  // The new page may not have arrived yet, and may be drawn in several steps. So try to restore the focus after each
  // change of the page, until the shopper taps or presses a key.
  if (position) observePageUntilTapOrKeyPress(page, refocus);
}

/** Calls `handleChange` whenever elements are added to the page or removed, or the focus moves. */
function observePageUntilTapOrKeyPress(page: Element, handleChange: () => void): void {
  const observer = new MutationObserver(handleChange);
  observer.observe(page, { childList: true, subtree: true });
  const listeners = new AbortController();
  const { signal } = listeners;
  const stop = () => {
    observer.disconnect();
    listeners.abort();
  };
  page.addEventListener('focusin', handleChange, { signal });
  addEventListener('pointerdown', stop, { capture: true, signal });
  addEventListener('keydown', stop, { capture: true, signal });
}

/**
 * Whether no control has the focus. `main` doesn't count as a control, because the app focuses `main` whenever a new
 * page is drawn.
 */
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
 * Keeps the focus in place when a response replaces the focused element, for example when an "Add" button is replaced
 * by a "−" and a "+" button. The new element gets the focus, so that screen readers read it out. Returns a cleanup
 * function.
 */
export function keepFocusOnReplacedElements(page: HTMLElement): () => void {
  let focused: Element | undefined;
  let ancestors: readonly Ancestor[] = [];
  const rememberFocus = ({ target }: FocusEvent) => {
    focused = target as Element;
    ancestors = findAncestors(focused, page);
  };
  const observer = new MutationObserver(() => {
    // Continue only if the focused element was removed. Browsers then move the focus to the body.
    if (!focused || focused.isConnected || document.activeElement !== document.body) return;
    const removed = focused;
    focused = undefined;
    focusReplacement(removed, ancestors, page);
  });
  page.addEventListener('focusin', rememberFocus);
  observer.observe(page, { childList: true, subtree: true });
  return () => {
    observer.disconnect();
    page.removeEventListener('focusin', rememberFocus);
  };
}

/**
 * Focuses the element that has taken the place of a removed one. `ancestors` are the elements that contained the
 * removed element.
 */
function focusReplacement(removed: Element, ancestors: readonly Ancestor[], page: Element): void {
  // If a response has replaced the text field in which the shopper is typing, the new field must get the focus, or the
  // keyboard would close.
  const field = findFieldWithSameName(removed as HTMLInputElement, page);
  if (field && makeFocusableAndFocus(field)) return;
  const ancestor = ancestors.find(({ element }) => element.isConnected);
  if (ancestor) focusElementOrParentOfInput(findReplacement(ancestor));
}

/** An ancestor of the focused element, and the index of its child that contains the focused element. */
interface Ancestor {
  readonly element: Element;
  readonly childIndex: number;
}

/** Returns the element's ancestors, innermost first, up to and including the page. */
function findAncestors(descendant: Element, page: Element): readonly Ancestor[] {
  const ancestors: Ancestor[] = [];
  for (let child = descendant; child !== page && child.parentElement; child = child.parentElement)
    ancestors.push({ element: child.parentElement, childIndex: [...child.parentElement.children].indexOf(child) });
  return ancestors;
}

function findFieldWithSameName({ localName, name }: HTMLInputElement, page: Element): Element | null {
  if (!name) return null;
  return page.querySelector(`${localName}:is(input, textarea)[name="${CSS.escape(name)}"]`);
}

/**
 * Finds the element to focus after another element was removed: the button or text that is now in the same position, or
 * else the last button in the same parent, or the parent itself.
 */
function findReplacement({ element, childIndex }: Ancestor): Element {
  const replacement = element.children[childIndex];
  const button = findLastButton(replacement);
  if (button) return button;
  if (replacement?.textContent) return replacement;
  return findLastButton(element) ?? element;
}

/**
 * Finds the button to focus in a part of the page: the last enabled one. If "−" and "+" have replaced "Add", this is
 * "+", so that the shopper can go on adding. A text field is never chosen, because focusing it would open the keyboard.
 */
function findLastButton(part: Element | undefined): HTMLElement | undefined {
  if (part?.matches('button')) return part as HTMLElement;
  return [...(part?.querySelectorAll<HTMLElement>('button:enabled') ?? [])].at(-1);
}

/**
 * Focuses the element. If the element is a text field, focuses its parent instead, because focusing a text field would
 * open the keyboard.
 */
export function focusElementOrParentOfInput(element: Element | null | undefined): boolean {
  return makeFocusableAndFocus(element?.matches('input, textarea') ? element.parentElement : element);
}

/** Focuses the element. Returns false when it has been removed or can't be focused. */
export function makeFocusableAndFocus(target: Element | null | undefined): boolean {
  if (!(target instanceof HTMLElement) || target === document.body) return false;
  // Elements such as `<div>` can only be focused if they have a `tabindex`.
  if (target.tabIndex < 0) target.tabIndex = -1;
  target.focus({ preventScroll: true });
  return document.activeElement === target;
}

/**
 * Stores the scroll positions and the focus within an element. Returns a function that restores both after the content
 * of the element was drawn anew.
 */
export function captureScrollAndFocus(part: Element): () => void {
  const before = [...part.querySelectorAll('*')];
  const scrollPositions = before.map(({ scrollTop: top, scrollLeft: left }) => ({ top, left }));
  const focusIndex = before.indexOf(document.activeElement as Element);
  const hadFocus = focusIndex >= 0;
  const focusedTag = before[focusIndex]?.tagName;
  return () => {
    // The elements in the part are new objects, but in the same order as before, so find them by their index.
    const now = [...part.querySelectorAll('*')];
    for (const [index, { top, left }] of scrollPositions.entries())
      if (top !== 0 || left !== 0) now[index]?.scrollTo({ top, left, behavior: 'instant' });
    const focused = now[focusIndex];
    if (hadFocus && focused?.tagName === focusedTag) makeFocusableAndFocus(focused);
  };
}
