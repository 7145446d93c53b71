/** What scrolls an element: the page, or a list or the like inside it. */
export function scrollerAround(element: Element): HTMLElement | null {
  let around = element.parentElement;
  while (around && !/auto|scroll/.test(getComputedStyle(around).overflow)) around = around.parentElement;
  return around;
}
