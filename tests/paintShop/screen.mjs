// Reads from the screen what a shopper can see.

/** Runs in the page: returns its title, its texts, and the values of its form fields. */
function readVisibleElements() {
  const isVisible = (element) => element.checkVisibility() && !element.closest('[inert], [data-away]');
  const readLabel = (element) => element.ariaLabel || element.labels?.[0]?.textContent?.trim() || '';
  const findAll = (selector, root = document) => [...root.querySelectorAll(selector)].filter(isVisible);
  const readByLabel = (elements, readValue) =>
    Object.fromEntries(elements.map((element) => [readLabel(element), readValue(element)]));
  const readOwnTexts = (element) =>
    [...element.childNodes]
      .filter(({ nodeType }) => nodeType === Node.TEXT_NODE)
      .map(({ data }) => data.trim())
      .filter(Boolean);
  const readSelectedLabel = (group) =>
    findAll('input', group)
      .filter(({ checked }) => checked)
      .map(readLabel)
      .join();
  return {
    title: findAll('[role=heading], h1, h2')[0]?.textContent ?? '',
    words: findAll('body *').flatMap(readOwnTexts),
    chosen: readByLabel(findAll('[role=radiogroup]'), readSelectedLabel),
    boxes: readByLabel(findAll('input[type=checkbox]'), ({ checked }) => checked),
    numbers: findAll('[role=spinbutton]').map(({ value }) => Number(value)),
    fields: readByLabel(findAll('input[type=text]:not([role]), textarea'), ({ value }) => value),
  };
}

/** Returns the text that follows a caption. */
export const findTextAfter = (words, caption) =>
  words.includes(caption) ? words[words.indexOf(caption) + 1] : undefined;

/** Reads the screen. Tries again while the browser is loading another page, because scripts fail then. */
export async function readScreen(page) {
  for (let tries = 0; ; tries++) {
    try {
      return await page.evaluate(readVisibleElements);
    } catch (error) {
      if (tries > 20) throw error;
      await page.waitForTimeout(300);
    }
  }
}
