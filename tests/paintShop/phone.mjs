// A simulated phone with the app, and functions that touch the screen as a finger does.
import { setTimeout as wait } from 'node:timers/promises';

/** Runs in the page. Reports each new text on the screen that tells the shopper about a problem or a change. */
function reportMessages() {
  const messagePattern = /did not work|reached us|problem|connection|changed|sign in again|signed out|no longer|again/i;
  const reportNewMessages = (records) => {
    const addedNodes = records.flatMap((record) => [...record.addedNodes]);
    for (const { textContent } of addedNodes) {
      const text = (textContent ?? '').trim();
      if (text.length < 200 && messagePattern.test(text)) window.reportMessage(text);
    }
  };
  const startObserving = () => {
    const observer = new MutationObserver(reportNewMessages);
    observer.observe(document.documentElement, { subtree: true, childList: true });
  };
  if (document.documentElement) startObserving();
  else addEventListener('DOMContentLoaded', startObserving);
}

/**
 * Runs in the page. Returns the middle of an element, after scrolling it out from behind the bars of the page. Returns
 * undefined if the element is covered or inert, so that a finger can't tap it.
 */
function scrollToTapPoint(element) {
  if (element.closest('[inert]')) return undefined;
  const { top, bottom } = element.getBoundingClientRect();
  const isBehindBars = top < 70 || bottom > innerHeight - 110;
  if (isBehindBars) element.scrollIntoView({ block: 'center', behavior: 'instant' });
  const { x, y, width, height } = element.getBoundingClientRect();
  const middle = { x: x + width / 2, y: y + height / 2 };
  const touchedElement = document.elementFromPoint(middle.x, middle.y);
  if (!touchedElement || !width) return undefined;
  const isReachable = touchedElement.contains(element) || element.contains(touchedElement);
  return isReachable ? middle : undefined;
}

export async function createPhoneContext(browser) {
  const context = await browser.newContext({ viewport: { width: 390, height: 780 }, isMobile: true, hasTouch: true });
  context.setDefaultTimeout(15_000);
  await context.addInitScript(reportMessages);
  return context;
}

/** Opens a page on a processor that is `cpuSlowdown` times slower than this computer's. */
export async function openSlowPage(context, cpuSlowdown = 4) {
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: cpuSlowdown });
  const touch = (type, ...touchPoints) => devTools.send('Input.dispatchTouchEvent', { type, touchPoints });

  /** Waits until the element has stopped moving and can be tapped. */
  async function waitForTapPoint(locator, timeoutMs) {
    const end = Date.now() + timeoutMs;
    let previousPoint;
    while (Date.now() < end) {
      // The element may not exist yet, or the page may be loading.
      const point = await locator
        .last()
        .evaluate(scrollToTapPoint, undefined, { timeout: 1000 })
        .catch(() => undefined);
      const hasStopped = point && previousPoint && Math.hypot(point.x - previousPoint.x, point.y - previousPoint.y) < 1;
      if (hasStopped) return point;
      previousPoint = point;
      await wait(80);
    }
    return undefined;
  }

  /** Touches the element for 90 ms. Returns false if it can't be tapped within the time limit. */
  async function tap(locator, timeoutMs = 3000) {
    const point = await waitForTapPoint(locator, timeoutMs);
    if (!point) return false;
    await touch('touchStart', point);
    await wait(90);
    await touch('touchEnd');
    return true;
  }

  async function enterText(locator, text) {
    if (!(await tap(locator))) return false;
    await page.keyboard.press('Control+A');
    await page.keyboard.type(text, { delay: 30 });
    return true;
  }
  return { page, tap, enterText };
}
