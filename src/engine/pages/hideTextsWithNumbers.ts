/**
 * Hides all texts with numbers on the cached copy from the last visit, because prices, amounts and points may have
 * changed since. The texts keep their space, so that nothing moves when the new page arrives. Returns a function that
 * shows the texts again.
 */
export function hideTextsWithNumbers(screen: Element): () => void {
  const hide = () => {
    const texts = document.createTreeWalker(screen, NodeFilter.SHOW_TEXT);
    const hidden = new Highlight();
    while (texts.nextNode()) {
      const { currentNode } = texts;
      if (!/\p{Number}/u.test(currentNode.nodeValue ?? '')) continue;
      const range = new Range();
      range.selectNodeContents(currentNode);
      hidden.add(range);
    }
    CSS.highlights.set('hidden-number', hidden);
  };
  hide();
  // A long page draws more nodes after it has appeared. Their texts must be hidden, too.
  const growth = new MutationObserver(hide);
  growth.observe(screen, { childList: true, subtree: true });
  return () => {
    growth.disconnect();
    CSS.highlights.delete('hidden-number');
  };
}
