/** Pixels as a length that grows with the letter size that the shopper has set on the phone. */
export function rem(pixels: number): string {
  return `${pixels / usual}rem`;
}

/** How much larger than usual the shopper has letters on the phone. */
export function letterScale(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / usual;
}

const usual = 16;
