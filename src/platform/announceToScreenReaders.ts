/** A new place for announcements is heard of only after so many milliseconds. Of several taps in a row the last counts. */
const announcementDelayMs = 150;

let liveRegion: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Says what has become of something to those who listen, and leaves them where they are. */
export function announceToScreenReaders(words: () => string): void {
  const here = liveRegion ?? createLiveRegion();
  liveRegion = here;
  clearTimeout(timer);
  timer = setTimeout(() => {
    here.textContent = words();
  }, announcementDelayMs);
}

function createLiveRegion(): HTMLElement {
  const made = document.createElement('div');
  made.setAttribute('aria-live', 'polite');
  // It has been said, and nobody should come upon it on the next page.
  document.addEventListener('focusin', () => made.replaceChildren());
  made.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: clip; clip-path: inset(50%)';
  return document.body.appendChild(made);
}
