import { useLayoutEffect } from 'react';

/** So long after something else has come to the top, taps do nothing, in milliseconds. */
const calm = 280;

/**
 * Nobody can aim at what still moves, and the second tap of a trembling finger would hit whatever comes along. Fingers may
 * scroll and pull meanwhile: under `[data-calm]` only what takes taps is out of their reach.
 */
export function useCalm(top: string | undefined): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever something else is on top
  useLayoutEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    document.body.dataset.calm = '';
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => delete document.body.dataset.calm, calm);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [top]);
}
