import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import opentype from 'opentype.js';
import type { Plugin } from 'vite';
import { allPavoIcons, type IconFontFamily, pavoIcons } from '../../src/design/icons.ts';

/**
 * Puts every icon that documents can name at `/icons/<family>/<name>.svg`, and again at `u-<code point>.svg` for
 * documents that give its place in the family's font. The drawings come from packages; none is kept here.
 */
export function icons(): Plugin {
  return {
    name: 'icons',
    configureServer(server) {
      server.middlewares.use('/icons', (request, response) => {
        const [, family = '', file = ''] = (request.url ?? '').split(/[/?]/);
        const svg = isFamily(family) ? iconFiles(family).get(file) : undefined;
        response.statusCode = svg ? 200 : 404;
        response.setHeader('Content-Type', 'image/svg+xml');
        response.end(svg);
      });
    },
    writeBundle({ dir = 'dist' }) {
      // The gallery is built beside the app, which has brought them.
      if (existsSync(join(dir, 'icons'))) return;
      for (const family of families) {
        const folder = join(dir, 'icons', family);
        mkdirSync(folder, { recursive: true });
        for (const [file, svg] of iconFiles(family)) writeFileSync(join(folder, file), svg);
      }
    },
  };
}

const loaded = new Map<IconFontFamily, Map<string, string>>();

/** File name → drawing, of all icons of a family. */
export function iconFiles(family: IconFontFamily): Map<string, string> {
  let files = loaded.get(family);
  if (!files) {
    files = new Map();
    for (const { name, code, svg } of drawings[family]()) {
      files.set(`${name}.svg`, svg);
      if (code !== undefined) files.set(`u-${code.toString(16)}.svg`, svg);
    }
    loaded.set(family, files);
  }
  return files;
}

interface Drawing {
  name: string;
  /** Place in the family's font. Our own icons need none: the app knows their names in order. */
  code?: number | undefined;
  svg: string;
}

const drawings: Record<IconFontFamily, () => Drawing[]> = {
  MaterialCommunityIcons: materialCommunityIcons,
  MaterialIcons: materialIcons,
  FeatherIcons: featherIcons,
  PavoIcons: ownIcons,
};

const families = Object.keys(drawings) as IconFontFamily[];

function isFamily(name: string): name is IconFontFamily {
  return Object.hasOwn(drawings, name);
}

function ownIcons(): Drawing[] {
  const { icons, aliases = {} } = readJson<StrokeSet>('@iconify-json/lucide/icons.json');
  const drawings = pavoIcons.map((name) => {
    const drawn = drawnAs[name] ?? name.replaceAll('_', '-');
    const icon = icons[drawn] ?? icons[aliases[drawn]?.parent ?? ''];
    if (!icon) throw new Error(`No drawing for the icon "${name}"`);
    return { name, body: icon.body };
  });
  const column = drawings.map(({ body }, index) => `<g transform="translate(0 ${side * index})">${body}</g>`);
  return [
    ...drawings.map(({ name, body }) => ({ name, svg: svg(body) })),
    { name: allPavoIcons, svg: svg(column.join(''), side * column.length) },
  ];
}

/** Names of ours that the package has under another one. */
const drawnAs: Readonly<Record<string, string>> = {
  back: 'arrow-left',
  checkmark: 'check',
  checkmark_2: 'circle-check',
  close: 'x',
};

/** The font that documents know numbers the icons in the order of their names. */
function featherIcons(): Drawing[] {
  const { icons } = readJson<StrokeSet>('@iconify-json/feather/icons.json');
  const names = Object.keys(icons).filter((name) => !newerThanTheFont.has(name));
  return names.sort().map((name, index) => ({
    name: name.replaceAll('-', '_'),
    code: 0xe900 + index,
    svg: svg(icons[name]?.body ?? ''),
  }));
}

const newerThanTheFont = new Set(['divide', 'divide-circle', 'divide-square', 'dribbble', 'tool', 'twitch']);

function materialCommunityIcons(): Drawing[] {
  const folder = dirname(packageFile('@mdi/svg/package.json'));
  return readJson<{ name: string; codepoint: string }[]>('@mdi/svg/meta.json').map(({ name, codepoint }) => ({
    name: name.replaceAll('-', '_'),
    code: Number.parseInt(codepoint, 16),
    svg: readFileSync(join(folder, 'svg', `${name}.svg`), 'utf8'),
  }));
}

/** Only the font has them all: the published single drawings lack older names that documents use. */
function materialIcons(): Drawing[] {
  const font = opentype.parse(
    new Uint8Array(readFileSync(packageFile('material-icons/iconfont/material-icons.woff'))).buffer,
  );
  const list = readFileSync(packageFile('material-icons/css/_codepoints.scss'), 'utf8');
  const drawn = [...list.matchAll(/"(\w+)": (\w+)/g)].flatMap(([, name = '', hex = '']) => {
    const code = Number.parseInt(hex, 16);
    const glyph = font.charToGlyph(String.fromCodePoint(code));
    return glyph.index ? [{ name, code, svg: svg(`<path d="${glyph.getPath(0, 24, 24).toPathData(2)}"/>`) }] : [];
  });
  const error = drawn.find(({ name }) => name === 'report_gmailerrorred');
  return error ? [...drawn, { ...error, code: themeErrorCode }] : drawn;
}

/** The built-in theme's error icon, whose number the published font doesn't use. */
const themeErrorCode = 62223;

interface StrokeSet {
  icons: Record<string, { body: string }>;
  aliases?: Record<string, { parent: string }>;
}

/** Of each drawing. */
const side = 24;

function svg(body: string, height = side): string {
  const size = `width="${side}" height="${height}" viewBox="0 0 ${side} ${height}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${body}</svg>`;
}

function readJson<T>(path: string): T {
  return JSON.parse(readFileSync(packageFile(path), 'utf8'));
}

function packageFile(path: string): string {
  return createRequire(import.meta.url).resolve(path);
}
