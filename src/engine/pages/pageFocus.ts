import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { nameWindow } from '../../platform/surroundings';
import type { Content } from './scaffold';

/**
 * For those who listen or use keys: they begin at the top of a new page, come back to where they were on one that they
 * have left, and the window has the name of the page's heading.
 */
export function usePageFocus(screen: RefObject<HTMLElement | null>, { page, placeholder, paused }: Content): void {
  const isThere = page !== undefined && !placeholder && !paused;
  const left = useRef<Element>(null);
  const wasPaused = useRef(false);

  useLayoutEffect(() => {
    if (!isThere) return undefined;
    return () => {
      left.current = document.activeElement;
    };
  }, [isThere]);

  useEffect(() => (screen.current ? followSuccessors(screen.current) : undefined), [screen]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another document has another heading
  useEffect(() => {
    if (isThere) nameWindow(headingIn(screen.current));
  }, [screen, isThere, page]);

  useEffect(() => {
    if (paused) wasPaused.current = true;
    if (!isThere) return;
    // Whoever was typing when a placeholder came goes on typing.
    const mayType = !wasPaused.current;
    wasPaused.current = false;
    if (screen.current?.contains(document.activeElement)) return;
    if (!focus(left.current, mayType)) focus(screen.current?.querySelector('main'));
  }, [screen, isThere, paused]);
}

/** Whoever has pressed a button that the answer replaces goes on at its successor, and hears what that is. */
function followSuccessors(page: HTMLElement): () => void {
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
    focused = undefined;
    const place = places.find(({ around }) => around.isConnected);
    if (!place) return;
    const successor = place.around.children[place.index];
    const isSaid = Boolean(successor?.textContent);
    focus(lastButton(successor) ?? (isSaid ? successor : (lastButton(place.around) ?? place.around)));
  });
  page.addEventListener('focusin', remember);
  observer.observe(page, { childList: true, subtree: true });
  return () => {
    observer.disconnect();
    page.removeEventListener('focusin', remember);
  };
}

/** The last one goes on with what was begun: "+" after "Add". A field would call up the keyboard. */
function lastButton(place: Element | undefined): HTMLElement | undefined {
  if (place?.matches('button')) return place as HTMLElement;
  return [...(place?.querySelectorAll<HTMLElement>('button:enabled') ?? [])].at(-1);
}

function headingIn(page: Element | null): string {
  const heading = page?.querySelector('[role=heading]');
  // A heading with a text for screen readers alone has two.
  return (heading?.querySelector(':not([aria-hidden])') ?? heading)?.textContent ?? '';
}

/** False when it is gone, or can't have the focus any more. */
function focus(element: Element | null | undefined, mayType = false): boolean {
  // A field would call up the keyboard, so that which is around it takes its place.
  const place = !mayType && element?.matches('input, textarea') ? element.parentElement : element;
  if (!(place instanceof HTMLElement) || place === document.body) return false;
  if (place.tabIndex < 0) place.tabIndex = -1;
  place.focus({ preventScroll: true });
  return document.activeElement === place;
}
