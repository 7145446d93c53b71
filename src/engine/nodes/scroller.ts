/** What scrolls an element: the page, or a list or the like inside it. */
export function scrollerAround(element: Element): HTMLElement | null {
  let around = element.parentElement;
  while (around && !/auto|scroll/.test(getComputedStyle(around).overflow)) around = around.parentElement;
  return around;
}

/** What moves the nodes of a list: the list itself, to whichever side, or what it stands in, up and down. */
export function listScroller(node: Element): HTMLElement | null {
  const first = scrollerAround(node);
  for (let box = first; box; box = scrollerAround(box)) {
    if (box === node.parentElement && box.scrollWidth > box.clientWidth) return box;
    // A tab could scroll, but is as high as its list, or as the list of the tab that is open.
    if (box.scrollHeight > box.clientHeight && getComputedStyle(box).contain !== 'size') return box;
  }
  return first;
}
