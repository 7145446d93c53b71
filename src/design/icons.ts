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
 * are long, and a name that they lack leads to a missing file (`whenMissing`).
 */
export function iconFor(name: string, family: IconFontFamily = 'PavoIcons'): Icon | undefined {
  if (family === 'PavoIcons') return ownIcon(name);
  return /^[a-z0-9_]+$/.test(name) ? iconFile(family, name) : undefined;
}

/** The icon that has this code point in its family's font. */
export function iconByCode(code: number, family: IconFontFamily): Icon | undefined {
  if (family === 'PavoIcons') return ownIcon(Object.keys(ownLines)[code - firstPavoCode] ?? '');
  return iconFile(family, `u-${code.toString(16)}`);
}

/** What screen readers say for an icon that has no words. Several icons of one name are numbered. */
export function spokenName(name: string): string {
  return name.replace(/_\d+$/, '').replaceAll('_', ' ');
}

/** Calls back when an icon's file can't be had. */
export function whenMissing(url: string, tell: () => void): () => void {
  const drawing = new Image();
  drawing.onerror = tell;
  // As style sheets ask for a mask, so that both share one request.
  drawing.crossOrigin = 'anonymous';
  drawing.src = url;
  return () => {
    drawing.onerror = null;
  };
}

function ownIcon(name: string): Icon | undefined {
  return Object.hasOwn(ownLines, name) ? { lines: ownLines[name] } : undefined;
}

function iconFile(family: IconFontFamily, file: string): Icon {
  return { url: `${import.meta.env.BASE_URL}icons/${family}/${file}.svg` };
}

const firstPavoCode = 0xf101;
