/** Returns the element that scrolls when the shopper scrolls the page: the body, or a list that fills the page. */
export function findPageScrollerInside(body: Element): Element {
  return [body, ...body.querySelectorAll('*')].find(fillsScreen) ?? body;
}

function fillsScreen(element: Element): boolean {
  const { scrollHeight, clientHeight } = element;
  const isLarge = scrollHeight > clientHeight && clientHeight > innerHeight / 2;
  return isLarge && getComputedStyle(element).overflowY === 'auto';
}
