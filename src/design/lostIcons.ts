/** So long after a failure the icons are asked for again, in milliseconds; longer each time. */
const firstPause = 3000;

/**
 * Browsers ask only once for the icons that a style names. One that gets lost on a poor network would be missing until
 * the app is closed, and the bar at the bottom has nothing but icons.
 */
export function findLostIcons(): void {
  const lost = new Set<string>();
  let pause = firstPause;
  let timer: ReturnType<typeof setTimeout> | undefined;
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
    clearTimeout(timer);
    timer = undefined;
  };
  const observer = new PerformanceObserver((list) => {
    for (const { name, responseStatus } of list.getEntries() as PerformanceResourceTiming[]) {
      const { origin, pathname } = new URL(name);
      if (responseStatus === 0 && origin === location.origin && pathname.includes('/icons/')) lost.add(pathname);
    }
    if (lost.size === 0 || timer !== undefined || !navigator.onLine) return;
    timer = setTimeout(askAgain, pause);
    pause *= 2;
  });
  observer.observe({ type: 'resource', buffered: true });
  addEventListener('online', askAgain);
}
