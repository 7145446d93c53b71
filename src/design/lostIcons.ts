import { SecondTries } from '../platform/secondTries';

/**
 * Browsers ask only once for the icons that a style names. One that gets lost on a poor network would be missing until
 * the app is closed, and the bar at the bottom has nothing but icons.
 */
export function findLostIcons(): void {
  const lost = new Set<string>();
  const askAgain = () => {
    const rules = document.adoptedStyleSheets.flatMap((sheet) => [...sheet.cssRules]);
    for (const rule of rules) {
      const { style } = rule as CSSStyleRule;
      const image = style?.webkitMaskImage ?? '';
      if (![...lost].some((path) => image.includes(path))) continue;
      style.webkitMaskImage = '';
      style.webkitMaskImage = image;
    }
    lost.clear();
  };
  const tries = new SecondTries(askAgain);
  const observer = new PerformanceObserver((list) => {
    for (const { name, responseStatus } of list.getEntries() as PerformanceResourceTiming[]) {
      const { origin, pathname } = new URL(name);
      if (responseStatus === 0 && origin === location.origin && pathname.includes('/icons/')) lost.add(pathname);
    }
    if (lost.size > 0 && navigator.onLine) tries.expect();
  });
  observer.observe({ type: 'resource', buffered: true });
  addEventListener('online', askAgain);
}
