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
    // A tab panel could scroll, but is as high as its content, so the page scrolls instead. Only closed panels, which
    // have `contain: size`, may be lower than their content: they are as high as the open one.
    if (box.scrollHeight > box.clientHeight && getComputedStyle(box).contain !== 'size') return box;
  }
  return first;
}
