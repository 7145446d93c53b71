/** The widths of the four bars and three gaps of each character: bar, gap, bar and so on. 1 is wide, 0 is narrow. */
const barPatterns: Readonly<Record<string, string>> = {
  0: '0000011',
  1: '0000110',
  2: '0001001',
  3: '1100000',
  4: '0010010',
  5: '1000010',
  6: '0100001',
  7: '0100100',
  8: '0110000',
  9: '1001000',
  '-': '0001100',
  $: '0011000',
  ':': '1000101',
  '/': '1010001',
  '.': '1010100',
  '+': '0010101',
};
const startPattern = '0011010';
const stopPattern = '0101001';

/** The free space that scanners need on each side of a barcode, as a multiple of a narrow bar. */
const quietZoneWidth = 10;
/** A narrow gap. */
const characterSeparator = '0';

interface Barcode {
  /** The width of the barcode as a multiple of its narrowest bar, including the free space on both sides. */
  readonly width: number;
  /** The bars as an SVG path. They are 1 unit high. */
  readonly path: string;
}

/**
 * Encodes a text as a Codabar barcode. Returns undefined if the text is too long or has characters that Codabar lacks.
 */
export function encodeCodabar(text: string): Barcode | undefined {
  if (!/^[\d\-$:/.+]{1,1000}$/.test(text)) return undefined;
  const characterPatterns = [...text].map((character) => barPatterns[character] ?? '');
  const barsAndGaps = [startPattern, ...characterPatterns, stopPattern].join(characterSeparator);
  let width = quietZoneWidth;
  let path = '';
  for (const [index, bit] of [...barsAndGaps].entries()) {
    const isBar = index % 2 === 0;
    const size = bit === '1' ? 2 : 1;
    if (isBar) path += `M${width} 0h${size}v1h-${size}z`;
    width += size;
  }
  return { width: width + quietZoneWidth, path };
}
