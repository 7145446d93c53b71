import { isRightToLeft } from '../../platform/isRightToLeft';

/**
 * Lets a finger drag the knob of a switch. The switch changes when the knob is released beyond the middle. The result
 * removes the listeners.
 *
 * Taps stay the browser's business: it sends "touchmove" only when a finger has left the area of a tap, and then no click.
 */
export function enableSwitchDragging(input: HTMLInputElement): () => void {
  let startX: number | undefined;
  /** Where the knob is: 0 when the switch is off, 1 when it is on. */
  let position: number | undefined;

  const start = (event: TouchEvent) => {
    // The page's side menu would open by the same movement.
    event.stopPropagation();
    const [touch] = event.touches;
    startX = input.disabled || event.touches.length > 1 ? undefined : touch?.clientX;
  };
  const move = ({ touches: [touch] }: TouchEvent) => {
    if (startX === undefined || !touch) return;
    const { width, height } = input.getBoundingClientRect();
    const distance = (touch.clientX - startX) * (isRightToLeft(input) ? -1 : 1);
    position = Math.min(1, Math.max(0, Number(input.checked) + distance / (width - height)));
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

  const listening = new AbortController();
  const { signal } = listening;
  input.addEventListener('touchstart', start, { passive: true, signal });
  input.addEventListener('touchmove', move, { passive: true, signal });
  input.addEventListener('touchend', release, { signal });
  input.addEventListener('touchcancel', cancel, { signal });
  return () => listening.abort();
}
