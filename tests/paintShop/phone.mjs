// A simulated phone with the app, and functions that touch the screen as a finger does.
import { setTimeout as wait } from 'node:timers/promises';

/** Runs in the page. Reports each new text on the screen that tells the shopper about a problem or a change. */
function reportMessages() {
  const tells = /did not work|reached us|problem|connection|changed|sign in again|signed out|no longer|again/i;
  const hear = (records) => {
    for (const { addedNodes } of records) {
      for (const { textContent } of addedNodes) {
        const words = (textContent ?? '').trim();
        if (words.length < 200 && tells.test(words)) window.tell(words);
      }
    }
  };
  const begin = () => new MutationObserver(hear).observe(document.documentElement, { subtree: true, childList: true });
  document.documentElement ? begin() : addEventListener('DOMContentLoaded', begin);
}

/**
 * Runs in the page. Returns the middle of an element, or undefined if the element is covered or inert, so that a finger
 * can't tap it.
 */
function findTapPoint(element) {
  if (element.closest('[inert]')) return undefined;
  const { top, bottom } = element.getBoundingClientRect();
  if (top < 70 || bottom > innerHeight - 110) element.scrollIntoView({ block: 'center', behavior: 'instant' });
  const { x, y, width, height } = element.getBoundingClientRect();
  const spot = { x: x + width / 2, y: y + height / 2 };
  const hit = document.elementFromPoint(spot.x, spot.y);
  return hit && width && (hit.contains(element) || element.contains(hit)) ? spot : undefined;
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
  const tools = await context.newCDPSession(page);
  await tools.send('Emulation.setCPUThrottlingRate', { rate: cpuSlowdown });
  const touch = (type, ...touchPoints) => tools.send('Input.dispatchTouchEvent', { type, touchPoints });

  /** Waits until the element has stopped moving and can be tapped. */
  async function waitForTapPoint(locator, ms) {
    let before;
    for (const end = Date.now() + ms; Date.now() < end; await wait(80)) {
      const spot = await locator
        .last()
        .evaluate(findTapPoint, undefined, { timeout: 1000 })
        .catch(() => undefined);
      if (spot && before && Math.hypot(spot.x - before.x, spot.y - before.y) < 1) return spot;
      before = spot;
    }
    return undefined;
  }

  /** Touches the element for 90 ms. Returns false if it can't be tapped within the time limit. */
  async function tap(locator, ms = 3000) {
    const spot = await waitForTapPoint(locator, ms);
    if (!spot) return false;
    await touch('touchStart', spot);
    await wait(90);
    await touch('touchEnd');
    return true;
  }

  async function enterText(locator, words) {
    if (!(await tap(locator))) return false;
    await page.keyboard.press('Control+A');
    await page.keyboard.type(words, { delay: 30 });
    return true;
  }
  return { page, tap, enterText };
}
