import { useLayoutEffect } from 'react';

/** So long after a dialog, tray or menu has come to the top, taps on it do nothing, in milliseconds. */
const ignoreTapsMs = 280;

/**
 * Nobody can aim at what still moves, and the second tap of a trembling finger would hit whatever comes along. Fingers may
 * scroll and pull meanwhile: under `[data-calm]` only what takes taps is out of their reach. Pages have a shield, which
 * costs less where there is much to tap.
 */
export function useIgnoreTapsAfterOpening(overlayId: string | undefined): void {
  useLayoutEffect(() => {
    const layer = overlayId && [...document.querySelectorAll<HTMLElement>('[data-overlay]:not([inert])')].at(-1);
    if (!layer) return;
    let timer: ReturnType<typeof setTimeout>;
    const end = () => delete layer.dataset.calm;
    layer.dataset.calm = '';
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(end, ignoreTapsMs);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      end();
    };
  }, [overlayId]);
}
