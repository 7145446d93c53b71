/** Returns the nearest ancestor that can scroll, for example a list or the whole page. */
export function findScrollParent(element: Element): HTMLElement | null {
  let around = element.parentElement;
  while (around && !/auto|scroll/.test(getComputedStyle(around).overflow)) around = around.parentElement;
  return around;
}

/**
 * Finds the element that scrolls the nodes of a list: the list itself if it scrolls sideways, or else the nearest
 * ancestor that has something to scroll.
 */
export function findListScroller(node: Element): HTMLElement | null {
  const first = findScrollParent(node);
  for (let box = first; box; box = findScrollParent(box)) {
    if (box === node.parentElement && box.scrollWidth > box.clientWidth) return box;
    if (box.scrollHeight > box.clientHeight && !isClosedTabPanel(box)) return box;
  }
  return first;
}

/**
 * Whether the element is a closed tab panel. Code that looks for the scrolling element must skip closed panels: their
 * content is higher than the panel, but they don't scroll. Only closed panels have `contain: size` in the style sheets.
 */
function isClosedTabPanel(element: Element): boolean {
  return getComputedStyle(element).contain === 'size';
}
