/**
 * Prices, amounts and points may have changed since the page was last seen. Until that is known nobody reads them, and
 * they keep their place. The result shows them again.
 */
export function hideNumbers(screen: Element): () => void {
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
  // Long pages grow while they are looked at.
  const growth = new MutationObserver(hide);
  growth.observe(screen, { childList: true, subtree: true });
  return () => {
    growth.disconnect();
    CSS.highlights.delete('hidden-number');
  };
}
