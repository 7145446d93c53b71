/**
 * How long to wait before putting a message into the live region. Screen readers ignore a message that is added right
 * after the region was created.
 */
const announcementDelayMs = 150;

let liveRegion: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Lets screen readers read a message without moving the focus. Of several messages in a row, only the last is read. */
export function announceToScreenReadersDebounced(message: () => string): void {
  const region = liveRegion ?? createLiveRegion();
  liveRegion = region;
  clearTimeout(timer);
  timer = setTimeout(() => {
    region.textContent = message();
  }, announcementDelayMs);
}

function createLiveRegion(): HTMLElement {
  const region = document.createElement('div');
  region.setAttribute('aria-live', 'polite');
  // Removes the message once the user has moved on. Otherwise a screen reader would find it again while reading the
  // next page.
  document.addEventListener('focusin', () => region.replaceChildren());
  region.style.cssText = 'position: fixed; width: 1px; height: 1px; overflow: clip; clip-path: inset(50%)';
  return document.body.appendChild(region);
}
