import type { iconFontFamily } from './enumerations';
import ownLines from './pavoIcons.ts?lines';

export type IconFontFamily = (typeof iconFontFamily.names)[number];

interface Icon {
  /**
   * The SVG path of an icon from the app's own icon set, "PavoIcons". These paths are part of the code, because
   * separate files would arrive after the page and take far longer to draw.
   */
  readonly lines?: string | undefined;
  /**
   * The URL of an icon from another icon set. The file is drawn as a mask, so that the icon has the colour of the text
   * around it.
   */
  readonly url?: string | undefined;
}

/**
 * Returns the icon with this name, or undefined if there is none. Only the names in the app's own icon set are checked.
 * The other sets are too large to list, so an unknown name leads to a missing file (see `detectMissingIcon`).
 */
export function createIconIfNameIsValid(name: string, family: IconFontFamily = 'PavoIcons'): Icon | undefined {
  if (family === 'PavoIcons') return findPavoIcon(name);
  return /^[a-z0-9_]+$/.test(name) ? createIconFromFile(family, name) : undefined;
}

/** Returns the icon with this code point in the icon font `family`. */
export function findSvgIconByCodePoint(fontCodePoint: number, family: IconFontFamily): Icon | undefined {
  if (family === 'PavoIcons') return findPavoIcon(Object.keys(ownLines)[fontCodePoint - firstPavoCodePoint] ?? '');
  return createIconFromFile(family, `u-${fontCodePoint.toString(16)}`);
}

/**
 * Returns the text that screen readers say for an icon without a label. A number at the end of the name, as in
 * "edit_2", is left out.
 */
export function getIconLabel(name: string): string {
  return name.replace(/_\d+$/, '').replaceAll('_', ' ');
}

/** Calls `onMissing` if an icon's file can't be loaded. Returns a function that ends the check. */
export function detectMissingIcon(url: string, onMissing: () => void): () => void {
  const image = new Image();
  image.onerror = onMissing;
  // Browsers load CSS masks with CORS. The image is loaded in the same way, so that it shares the mask's request.
  image.crossOrigin = 'anonymous';
  image.src = url;
  return () => {
    image.onerror = null;
  };
}

function findPavoIcon(name: string): Icon | undefined {
  return Object.hasOwn(ownLines, name) ? { lines: ownLines[name] } : undefined;
}

function createIconFromFile(family: IconFontFamily, file: string): Icon {
  return { url: `${import.meta.env.BASE_URL}icons/${family}/${file}.svg` };
}

const firstPavoCodePoint = 0xf101;
