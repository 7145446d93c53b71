// Reads from the screen what a shopper can see.

function read() {
  const isSeen = (element) => element.checkVisibility() && !element.closest('[inert], [data-away]');
  const nameOf = (element) => element.ariaLabel || element.labels?.[0]?.textContent?.trim() || '';
  const all = (selector, root = document) => [...root.querySelectorAll(selector)].filter(isSeen);
  const named = (elements, value) => Object.fromEntries(elements.map((element) => [nameOf(element), value(element)]));
  const groups = all('[role=radiogroup]');
  return {
    title: all('[role=heading], h1, h2')[0]?.textContent ?? '',
    words: all('body *').flatMap((element) => {
      const own = [...element.childNodes].filter(({ nodeType }) => nodeType === Node.TEXT_NODE);
      return own.map(({ data }) => data.trim()).filter(Boolean);
    }),
    chosen: named(groups, (group) =>
      all('input', group)
        .filter(({ checked }) => checked)
        .map(nameOf)
        .join(),
    ),
    boxes: named(all('input[type=checkbox]'), ({ checked }) => checked),
    numbers: all('[role=spinbutton]').map(({ value }) => Number(value)),
    fields: named(all('input[type=text]:not([role]), textarea'), ({ value }) => value),
  };
}

/** Returns the text that follows a caption. */
export const findTextAfter = (words, caption) =>
  words.includes(caption) ? words[words.indexOf(caption) + 1] : undefined;

/** Reads the screen. Tries again while the browser is loading another page, because scripts fail then. */
export async function readScreen(page) {
  for (let tries = 0; ; tries++) {
    try {
      return await page.evaluate(read);
    } catch (error) {
      if (tries > 20) throw error;
      await page.waitForTimeout(300);
    }
  }
}
