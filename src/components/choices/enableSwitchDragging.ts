import { isRightToLeft } from '../../platform/isRightToLeft';

/**
 * Adds listeners that make it possible to drag the knob of a switch. The switch changes if the knob is released beyond
 * the middle. Taps still work as usual, because browsers send "touchmove" events only if the finger moves too far for a
 * tap. Returns a function that removes the listeners.
 */
export function enableSwitchDragging(input: HTMLInputElement): () => void {
  let startX: number | undefined;
  /** The position of the knob while it is dragged: 0 is off, 1 is on. */
  let position: number | undefined;

  const start = (event: TouchEvent) => {
    // Without this, the same swipe would also open the side menu of the page.
    event.stopPropagation();
    const [touch] = event.touches;
    startX = input.disabled || event.touches.length > 1 ? undefined : touch?.clientX;
  };
  const move = ({ touches: [touch] }: TouchEvent) => {
    if (startX === undefined || !touch) return;
    const { width, height } = input.getBoundingClientRect();
    const distance = (touch.clientX - startX) * (isRightToLeft(input) ? -1 : 1);
    // The knob is a circle, as wide as the switch is high.
    const knobWidth = height;
    position = Math.min(1, Math.max(0, Number(input.checked) + distance / (width - knobWidth)));
    input.style.setProperty('--knob', String(position));
    input.style.setProperty('--knob-time', '0s');
  };
  const release = () => {
    const isOn = position === undefined ? input.checked : position > 0.5;
    cancel();
    if (isOn !== input.checked) input.click();
  };
  const cancel = () => {
    startX = undefined;
    position = undefined;
    input.style.removeProperty('--knob');
    input.style.removeProperty('--knob-time');
  };

  const listeners = new AbortController();
  const { signal } = listeners;
  input.addEventListener('touchstart', start, { passive: true, signal });
  input.addEventListener('touchmove', move, { passive: true, signal });
  input.addEventListener('touchend', release, { signal });
  input.addEventListener('touchcancel', cancel, { signal });
  return () => listeners.abort();
}
