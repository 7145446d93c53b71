/** The maximum length of anything on a page. Shoppers could hardly reach what comes after a longer element. */
export const maxLengthPx = 30_000;

/** Converts pixels to a length that grows with the font size that the shopper has set on the phone. */
export function pixelsToRem(pixels: number): string {
  return `${Math.min(pixels, maxLengthPx) / defaultFontSizePx}rem`;
}

/**
 * Converts pixels to a length for texts, which grows with the font size that the shopper has set on the phone. A part
 * of the page can limit this growth with `--letters`.
 */
export function toTextScaledLength(pixels: number): string {
  return `calc(${pixelsToRem(pixels)} * var(--letters, 1))`;
}

/** Returns the phone's font size relative to the default size. For example, 2 means that letters are twice as large. */
export function phoneFontScale(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / defaultFontSizePx;
}

/** Returns the font size in a part of the page, relative to the font size that the shopper has set on the phone. */
export function fontScaleRelativeToPhoneSetting(element: Element): number {
  return Number(getComputedStyle(element).getPropertyValue('--letters') || 1);
}

const defaultFontSizePx = 16;
