// Removes everything from TypeScript's types for browsers that the oldest browsers in package.json don't support, so
// that the type check reports its use. `src/platform/newerBrowsers.d.ts` declares newer features that the app uses
// where they exist.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { root } from './setup.mjs';

const load = createRequire(import.meta.url);
const { api } = load('@mdn/browser-compat-data');
const { browserslist } = load('../package.json');
const oldest = browserslist.map((browser) => browser.split(' '));
const packages = join(root, 'node_modules', '@typescript');

// Where both libraries declare a type, that of the window counts, because it comes first.
write('dom', '');
write('webworker', '/// <reference lib="dom" />\n');

function write(library, before) {
  const source = join(packages, `typescript-${process.platform}-${process.arch}`, 'lib', `lib.${library}.d.ts`);
  const folder = join(packages, `lib-${library}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'index.d.ts'), before + withoutNewer(readFileSync(source, 'utf8')));
}

function withoutNewer(types) {
  /**
   * Some interfaces only exist to share members, such as `Body` for requests and responses. The compatibility data
   * lists these members under the interfaces that inherit them.
   */
  const heirs = {};
  for (const [, name, parents] of types.matchAll(/^interface (\w+) extends (.+) \{/gm)) {
    for (const parent of parents.split(', ')) heirs[parent] = [...(heirs[parent] ?? []), name];
  }
  const hasMember = (owner, name) => {
    const places = [owner, ...(heirs[owner] ?? [])].map(
      (place) => api[place]?.[name] ?? api[place]?.[`${name}_static`],
    );
    return places.every((place) => !place) || places.some((place) => place && isKnown(place));
  };
  return types
    .replace(/^declare var (\w+): \{\n.*?^\};\n/gms, (text, name) => (isKnown(api[name]) ? text : ''))
    .replace(/^declare (?:var|function) (\w+)[:(].*;\n/gm, (text, name) => (hasMember('Window', name) ? text : ''))
    .replace(/^(?:interface|declare var) (\w+)\b.*?^\}/gms, (text, owner) =>
      // If an interface is newer as a whole, its members stay, because code can only use them where the interface
      // exists.
      isKnown(api[owner])
        ? text.replace(/^ {4}(?:readonly |get |set )?(\w+)\??[(:<].*\n/gm, (line, name) =>
            hasMember(owner, name) ? line : '',
          )
        : text,
    );
}

function isKnown(feature) {
  return (
    !feature?.__compat ||
    oldest.every(([browser, version]) => {
      const releases = [feature.__compat.support[`${browser}_android`]].flat();
      return releases.some(
        ({ version_added: from, version_removed: until, flags }) =>
          !flags && release(from) <= Number(version) && !(release(until) <= Number(version)),
      );
    })
  );
}

/**
 * Returns the number of a release, or NaN if the feature has none. "≤15" means that the feature exists since release 15
 * or earlier.
 */
function release(version) {
  return Number.parseFloat(`${version}`.replace('≤', ''));
}
