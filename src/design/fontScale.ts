/** What is longer than this would put all that follows it out of reach. In pixels. */
export const maxLengthPx = 30_000;

/** Pixels as a length that grows with the letter size that the shopper has set on the phone. */
export function pixelsToRem(pixels: number): string {
  return `${Math.min(pixels, maxLengthPx) / defaultFontSizePx}rem`;
}

/** The same for letters: a part of the page may follow the phone's letter size only so far. */
export function toTextScaledLength(pixels: number): string {
  return `calc(${pixelsToRem(pixels)} * var(--letters, 1))`;
}

/** How much larger than usual the shopper has letters on the phone. */
export function phoneFontScale(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / defaultFontSizePx;
}

/** How much larger than on the phone they are in one part of the page. */
export function fontScaleRelativeToPhone(element: Element): number {
  return Number(getComputedStyle(element).getPropertyValue('--letters') || 1);
}

const defaultFontSizePx = 16;
