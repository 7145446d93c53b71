/**
 * The maximum width or height of an element. If an element were larger, shoppers would have to scroll too far to reach
 * the rest of the page.
 */
export const maxLengthPx = 30_000;

/** Converts pixels to a length that grows with the font size that the shopper has set on the phone. */
export function pixelsToRem(pixels: number): string {
  return `${Math.min(pixels, maxLengthPx) / defaultFontSizePx}rem`;
}

/**
 * Converts pixels to a CSS length that scales with the phone's font size setting. An element can limit the scaling of
 * its content with `--letters`.
 */
export function toTextScaledLength(pixels: number): string {
  return `calc(${pixelsToRem(pixels)} * var(--letters, 1))`;
}

/** Returns the phone's font size relative to the default size. For example, 2 means that letters are twice as large. */
export function phoneFontScale(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / defaultFontSizePx;
}

/** Returns the font size in a part of the page, relative to the font size that the shopper has set on the phone. */
export function localFontScale(element: Element): number {
  return Number(getComputedStyle(element).getPropertyValue('--letters') || 1);
}

const defaultFontSizePx = 16;
