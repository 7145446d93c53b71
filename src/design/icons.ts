import type { iconFontFamily } from './enumerations';
import ownLines from './pavoIcons.ts?lines';

export type IconFontFamily = (typeof iconFontFamily.names)[number];

interface Icon {
  /** Of our own family: the path that a pen follows. Files would come later than the page, and take far longer to draw. */
  readonly lines?: string | undefined;
  /** Of all others: a picture file that is drawn as a mask, so that it takes the colour of the text around it. */
  readonly url?: string | undefined;
}

/**
 * The icon of this name, or nothing when there is none. Only our own family's names are known here: the other families
 * are long, and a name that they lack leads to a missing file (`detectMissingIcon`).
 */
export function findIcon(name: string, family: IconFontFamily = 'PavoIcons'): Icon | undefined {
  if (family === 'PavoIcons') return findPavoIcon(name);
  return /^[a-z0-9_]+$/.test(name) ? createIconFromFile(family, name) : undefined;
}

/** The icon that has this code point in its family's font. */
export function findIconByCodePoint(codePoint: number, family: IconFontFamily): Icon | undefined {
  if (family === 'PavoIcons') return findPavoIcon(Object.keys(ownLines)[codePoint - firstPavoCodePoint] ?? '');
  return createIconFromFile(family, `u-${codePoint.toString(16)}`);
}

/** What screen readers say for an icon that has no words. Several icons of one name are numbered. */
export function iconNameForScreenReaders(name: string): string {
  return name.replace(/_\d+$/, '').replaceAll('_', ' ');
}

/** Calls back when an icon's file can't be had. */
export function detectMissingIcon(url: string, onMissing: () => void): () => void {
  const image = new Image();
  image.onerror = onMissing;
  // As style sheets ask for a mask, so that both share one request.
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
