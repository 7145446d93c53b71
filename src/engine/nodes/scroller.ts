/** Finds the element that scrolls the given element: the page, or for example a list inside it. */
export function findScrollParent(element: Element): HTMLElement | null {
  let around = element.parentElement;
  while (around && !/auto|scroll/.test(getComputedStyle(around).overflow)) around = around.parentElement;
  return around;
}

/**
 * Finds the element that scrolls the nodes of a list: the list itself if it scrolls sideways, or else the nearest
 * ancestor that has something to scroll.
 */
export function findScrollerOfListNode(node: Element): HTMLElement | null {
  const first = findScrollParent(node);
  for (let box = first; box; box = findScrollParent(box)) {
    if (box === node.parentElement && box.scrollWidth > box.clientWidth) return box;
    // Tab panels are skipped. They are scrollable but as high as their content, so the page scrolls instead. Only a
    // closed panel can be lower than its content, because it is as high as the open one. Closed panels have `contain:
    // size`.
    if (box.scrollHeight > box.clientHeight && getComputedStyle(box).contain !== 'size') return box;
  }
  return first;
}
