/** What is longer than this would put all that follows it out of reach. In pixels. */
export const longest = 30_000;

/** Pixels as a length that grows with the letter size that the shopper has set on the phone. */
export function rem(pixels: number): string {
  return `${Math.min(pixels, longest) / usual}rem`;
}

/** The same for letters: a part of the page may follow the phone's letter size only so far. */
export function letterSize(pixels: number): string {
  return `calc(${rem(pixels)} * var(--letters, 1))`;
}

/** How much larger than usual the shopper has letters on the phone. */
export function letterScale(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / usual;
}

/** How much larger than on the phone they are in one part of the page. */
export function lettersAt(element: Element): number {
  return Number(getComputedStyle(element).getPropertyValue('--letters') || 1);
}

const usual = 16;
