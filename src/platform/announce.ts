/** A new place for announcements is heard of only after so many milliseconds. Of several taps in a row the last counts. */
const pause = 150;

let place: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Says what has become of something to those who listen, and leaves them where they are. */
export function announce(words: () => string): void {
  const here = place ?? makePlace();
  place = here;
  clearTimeout(timer);
  timer = setTimeout(() => {
    here.textContent = words();
  }, pause);
}

function makePlace(): HTMLElement {
  const made = document.createElement('div');
  made.setAttribute('aria-live', 'polite');
  // It has been said, and nobody should come upon it on the next page.
  document.addEventListener('focusin', () => made.replaceChildren());
  made.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: clip; clip-path: inset(50%)';
  return document.body.appendChild(made);
}
