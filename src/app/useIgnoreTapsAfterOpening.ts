import { useLayoutEffect } from 'react';

/** How long a dialog, tray or menu ignores taps after it has come to the top. */
const ignoreTapsMs = 280;

/**
 * Ignores taps on a dialog, tray or menu that has just come to the top. Nobody can aim at something that still moves,
 * and the second tap of a trembling finger would press whatever appears there. Scrolling still works, because
 * `[data-calm]` only disables controls. Pages use a shield instead, which is faster if there are many controls.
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
