/** What has the focus, and how to find what takes its place when the page comes anew. */
interface FocusedPlace {
  readonly element: Element | null;
  readonly name: string | undefined;
  /** A list may hold several of one name. */
  readonly index: number;
}

export function focusedPlace(): FocusedPlace {
  const element = document.activeElement;
  const name = element?.closest<HTMLElement>('[data-testid]')?.dataset.testid;
  return { element, name, index: element && name ? focusableIn(name).indexOf(element) : -1 };
}

/**
 * Gives the focus back to where it was, unless something else has it. The answer to what the shopper has chosen may bring
 * the page anew, even later: then the control of the same name gets it, until the shopper goes on.
 */
export function giveBack({ element, name, index }: FocusedPlace, page: Element): void {
  let current = element;
  const give = () => {
    if (!isLost()) return;
    if (!current?.isConnected && name) current = focusableIn(name)[index] ?? null;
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
function isLost(): boolean {
  const focused = document.activeElement;
  return !focused || focused.matches('body, main, [inert], [inert] *');
}

function focusableIn(name: string): Element[] {
  const focusable = 'button, a, input, textarea, select, [tabindex]';
  const named = `[data-testid="${CSS.escape(name)}"]`;
  return [...document.querySelectorAll(`${named}:is(${focusable}), ${named} :is(${focusable})`)];
}
