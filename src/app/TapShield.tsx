import { type ReactNode, useLayoutEffect, useState } from 'react';
import { isPage, type PageOrOverlay } from '../services/navigation/navigation';
import css from './AppView.module.css';

/** How long a dialog, tray or menu ignores taps after it has come to the top. */
const ignoreTapsMs = 280;

/**
 * Ignores taps for a moment after another page, dialog or tray has come to the top. Nobody can aim at something that
 * still moves, and the second tap of a trembling finger would press whatever appears there.
 */
export function TapShield({ top }: { readonly top: PageOrOverlay | undefined }): ReactNode {
  const isOverlay = top !== undefined && !isPage(top);
  useIgnoreTapsOnNewOverlay(isOverlay ? top.id : undefined);
  const hasTopChanged = useHasEverChanged(top?.id);
  // The first page needs no shield: there was no earlier page that a tap could have been meant for.
  if (isOverlay || !hasTopChanged) return null;
  return <div key={top?.id} className={css.shield} />;
}

/**
 * Disables the controls of a dialog, tray or menu for a moment after it has come to the top. A tap during this time was
 * probably meant for what was there before. The content can still be scrolled. For pages, `TapShield` draws an element
 * over all controls instead, because that is faster if there are many of them.
 */
function useIgnoreTapsOnNewOverlay(overlayId: string | undefined): void {
  useLayoutEffect(() => {
    if (overlayId === undefined) return;
    const overlay = document.querySelector<HTMLElement>(`[data-overlay="${CSS.escape(overlayId)}"]`);
    if (!overlay) return;
    let timer: ReturnType<typeof setTimeout>;
    // The style sheets disable all controls inside `data-calm`.
    const enableControls = () => delete overlay.dataset.calm;
    overlay.dataset.calm = '';
    // Start counting `ignoreTapsMs` only when the overlay is on the screen, because a slow phone takes a while to draw
    // it.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(enableControls, ignoreTapsMs);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
      enableControls();
    };
  }, [overlayId]);
}

/** Whether a value has ever differed from the value at the first render. */
function useHasEverChanged(value: unknown): boolean {
  const [firstValue] = useState(value);
  const [hasChanged, setHasChanged] = useState(false);
  if (!hasChanged && value !== firstValue) setHasChanged(true);
  return hasChanged;
}
