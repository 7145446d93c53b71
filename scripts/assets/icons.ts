import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import opentype from 'opentype.js';
import type { Plugin } from 'vite';
import { pavoIcons } from '../../src/design/pavoIcons.ts';

/** A Vite plugin: `import paths from './pavoIcons.ts?lines'` returns the SVG paths of the app's own icons, by name. */
export function importPavoIconSvgPathsPlugin(): Plugin {
  return {
    name: 'pavo-icon-paths',
    enforce: 'pre',
    load(id) {
      return id.endsWith('/pavoIcons.ts?lines') ? `export default ${JSON.stringify(loadPavoIconPaths())}` : undefined;
    },
  };
}

/**
 * A Vite plugin that serves the icon families that aren't built into the app, at URLs such as
 * "/icons/FeatherIcons/activity.svg". Some documents name an icon by its code point in the family's font, so each icon
 * also has a URL such as "/icons/FeatherIcons/u-e900.svg".
 */
export function serveAndCopyIconsPlugin(): Plugin {
  return {
    name: 'icons',
    configureServer(server) {
      server.middlewares.use('/icons', (request, response) => {
        const [, family = '', file = ''] = (request.url ?? '').split(/[/?]/);
        const svg = isFamily(family) ? loadIconSvgsByFileName(family).get(file) : undefined;
        response.statusCode = svg ? 200 : 404;
        response.setHeader('Content-Type', 'image/svg+xml');
        response.end(svg);
      });
    },
    writeBundle({ dir = 'dist' }) {
      // The app and the gallery are built into the same folder. The app is built first, so its build has already
      // written the icons.
      if (existsSync(join(dir, 'icons'))) return;
      for (const family of families) {
        const folder = join(dir, 'icons', family);
        mkdirSync(folder, { recursive: true });
        for (const [file, svg] of loadIconSvgsByFileName(family)) writeFileSync(join(folder, file), svg);
      }
    },
  };
}

const loaded = new Map<Family, ReadonlyMap<string, string>>();

/**
 * Returns the SVG texts of all icons of a family, by file name. Each icon has two file names, such as "activity.svg"
 * and "u-e900.svg".
 */
export function loadIconSvgsByFileName(family: Family): ReadonlyMap<string, string> {
  const loadedSvgs = loaded.get(family);
  if (loadedSvgs) return loadedSvgs;
  const svgs = new Map<string, string>();
  for (const { name, code, svg } of drawings[family]()) {
    svgs.set(`${name}.svg`, svg);
    svgs.set(`u-${code.toString(16)}.svg`, svg);
  }
  loaded.set(family, svgs);
  return svgs;
}

interface Drawing {
  name: string;
  /** The code point of the icon in its icon font. */
  code: number;
  svg: string;
}

const drawings = {
  MaterialCommunityIcons: loadMaterialCommunityIcons,
  MaterialIcons: loadMaterialIcons,
  FeatherIcons: loadFeatherIcons,
};

type Family = keyof typeof drawings;
const families = Object.keys(drawings) as Family[];

function isFamily(name: string): name is Family {
  return Object.hasOwn(drawings, name);
}

/** Returns the SVG paths of the app's own icons, by name. */
export function loadPavoIconPaths(): Readonly<Record<string, string>> {
  const { icons, aliases = {} } = readJson<StrokeSet>('@iconify-json/lucide/icons.json');
  const drawings = pavoIcons.map((name) => {
    const drawn = packageNames[name] ?? name.replaceAll('_', '-');
    const icon = icons[drawn] ?? icons[aliases[drawn]?.parent ?? ''];
    if (!icon) throw new Error(`No drawing for the icon "${name}"`);
    return [name, svgToSinglePath(icon.body)];
  });
  return Object.fromEntries(drawings);
}

/**
 * Combines all shapes of an icon in one path. With several paths, an icon with a half-transparent color would be darker
 * at the places where the paths cross.
 */
function svgToSinglePath(body: string): string {
  const shapes = [...body.matchAll(/<(?:path|circle|rect) [^>]+/g)].map(([shape]) => {
    const [, path] = / d="([^"]*)"/.exec(shape) ?? [];
    if (!path) return shape.startsWith('<circle') ? circleToPath(shape) : rectangleToPath(shape);
    const shortPath = roundToTwoDecimals(path);
    // An SVG path can start with a relative move, which would begin at the end of the previous shape. "M0 0" makes it
    // start at the origin.
    return shortPath.replace(/^m/, 'M0 0m');
  });
  return shapes.join('');
}

/**
 * Rounds the numbers of an SVG path to two decimals, which is enough for an icon of 24 pixels. 0.997 becomes 0.99, not
 * 1.00, because there may be no digit before the point to increase: "1.414.586" means 1.414 and 0.586.
 */
function roundToTwoDecimals(path: string): string {
  return path.replace(/\.\d{3,}/g, (decimals) => Math.min(Number(decimals), 0.99).toFixed(2).slice(1));
}

/** Converts a circle to two half circles. */
function circleToPath(circle: string): string {
  const r = numberAttribute(circle, 'r');
  const left = numberAttribute(circle, 'cx') - r;
  return `M${left} ${numberAttribute(circle, 'cy')}a${r} ${r} 0 0 1 ${2 * r} 0a${r} ${r} 0 0 1-${2 * r} 0z`;
}

/** Converts a rectangle with round corners to lines and quarter circles, clockwise from the top left. */
function rectangleToPath(rectangle: string): string {
  const r = numberAttribute(rectangle, 'rx');
  const lineWidth = numberAttribute(rectangle, 'width') - 2 * r;
  const lineHeight = numberAttribute(rectangle, 'height') - 2 * r;
  const cornerTo = (dx: number, dy: number) => `a${r} ${r} 0 0 1 ${dx} ${dy}`;
  return [
    `M${numberAttribute(rectangle, 'x') + r} ${numberAttribute(rectangle, 'y')}`,
    `h${lineWidth}${cornerTo(r, r)}`,
    `v${lineHeight}${cornerTo(-r, r)}`,
    `h${-lineWidth}${cornerTo(-r, -r)}`,
    `v${-lineHeight}${cornerTo(r, -r)}z`,
  ].join('');
}

function numberAttribute(shape: string, name: string): number {
  return Number(new RegExp(` ${name}="([^"]*)"`).exec(shape)?.[1]);
}

/** The names of icons in the icon package, for the icons that have another name in the app. */
const packageNames: Readonly<Record<string, string>> = {
  back: 'arrow-left',
  checkmark: 'check',
  checkmark_2: 'circle-check',
  close: 'x',
};

/**
 * Loads the Feather icons. Their icon font numbers them in alphabetical order, so the code points follow from the
 * names.
 */
function loadFeatherIcons(): Drawing[] {
  const { icons } = readJson<StrokeSet>('@iconify-json/feather/icons.json');
  const names = Object.keys(icons).filter((name) => !iconsMissingInFont.has(name));
  return names.sort().map((name, index) => ({
    name: name.replaceAll('-', '_'),
    code: 0xe900 + index,
    svg: wrapInSvg(icons[name]?.body ?? ''),
  }));
}

const iconsMissingInFont = new Set(['divide', 'divide-circle', 'divide-square', 'dribbble', 'tool', 'twitch']);

function loadMaterialCommunityIcons(): Drawing[] {
  const folder = dirname(resolvePackageFile('@mdi/svg/package.json'));
  return readJson<{ name: string; codepoint: string }[]>('@mdi/svg/meta.json').map(({ name, codepoint }) => ({
    name: name.replaceAll('-', '_'),
    code: Number.parseInt(codepoint, 16),
    svg: readFileSync(join(folder, 'svg', `${name}.svg`), 'utf8'),
  }));
}

/**
 * Loads the Material icons from their font, because the package with separate SVG files lacks older icons that
 * documents use.
 */
function loadMaterialIcons(): Drawing[] {
  const file = readFileSync(resolvePackageFile('material-icons/iconfont/material-icons.woff'));
  const font = opentype.parse(new Uint8Array(file).buffer);
  const drawings = listMaterialCodePoints().flatMap(({ name, code }) => {
    const glyph = font.charToGlyph(String.fromCodePoint(code));
    // Glyph 0 stands for all characters that the font lacks.
    if (glyph.index === 0) return [];
    return { name, code, svg: wrapInSvg(`<path d="${glyph.getPath(0, 24, 24).toPathData(2)}"/>`) };
  });
  // The built-in theme names the error icon of a field by the code point 62223, which the published font lacks. The
  // font has the same icon under another code point. So the icon is added a second time, under the code point of the
  // theme.
  const errorIcons = drawings.filter(({ name }) => name === 'report_gmailerrorred');
  return [...drawings, ...errorIcons.map((icon) => ({ ...icon, code: 62223 }))];
}

/** Reads the names and code points of all icons from a style sheet with lines such as `"home": e88a`. */
function listMaterialCodePoints(): readonly Omit<Drawing, 'svg'>[] {
  const list = readFileSync(resolvePackageFile('material-icons/css/_codepoints.scss'), 'utf8');
  return [...list.matchAll(/"(\w+)": (\w+)/g)].map(([, name = '', hex = '']) => ({
    name,
    code: Number.parseInt(hex, 16),
  }));
}

interface StrokeSet {
  icons: Record<string, { body: string }>;
  aliases?: Record<string, { parent: string }>;
}

function wrapInSvg(body: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24">${body}</svg>`;
}

function readJson<T>(path: string): T {
  return JSON.parse(readFileSync(resolvePackageFile(path), 'utf8'));
}

function resolvePackageFile(path: string): string {
  return createRequire(import.meta.url).resolve(path);
}
