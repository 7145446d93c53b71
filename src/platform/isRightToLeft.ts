/** Whether text around this element runs from right to left, as in Arabic. */
export function isRightToLeft(element: Element): boolean {
  return getComputedStyle(element).direction === 'rtl';
}
