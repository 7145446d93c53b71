/** What scrolls an element: the page, or a list or the like inside it. */
export function findScrollParent(element: Element): HTMLElement | null {
  let around = element.parentElement;
  while (around && !/auto|scroll/.test(getComputedStyle(around).overflow)) around = around.parentElement;
  return around;
}

/** What moves the nodes of a list: the list itself, to whichever side, or what it stands in, up and down. */
export function findScrollerOfListNode(node: Element): HTMLElement | null {
  const first = findScrollParent(node);
  for (let box = first; box; box = findScrollParent(box)) {
    if (box === node.parentElement && box.scrollWidth > box.clientWidth) return box;
    // A tab could scroll, but is as high as its list, or as the list of the tab that is open.
    if (box.scrollHeight > box.clientHeight && getComputedStyle(box).contain !== 'size') return box;
  }
  return first;
}
