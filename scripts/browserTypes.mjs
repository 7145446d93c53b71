// Takes out of TypeScript's lists of what browsers have whatever the oldest ones in package.json don't know, so that the
// type check refuses it. Code may still use it where it is there: src/platform/newerBrowsers.d.ts names that.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { root } from './setup.mjs';

const load = createRequire(import.meta.url);
const { api } = load('@mdn/browser-compat-data');
const { browserslist } = load('../package.json');
const oldest = browserslist.map((browser) => browser.split(' '));
const packages = join(root, 'node_modules', '@typescript');

// The types of the window win over those of workers, as they come first.
write('dom', '');
write('webworker', '/// <reference lib="dom" />\n');

function write(library, before) {
  const source = join(packages, `typescript-${process.platform}-${process.arch}`, 'lib', `lib.${library}.d.ts`);
  const folder = join(packages, `lib-${library}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'index.d.ts'), before + withoutNewer(readFileSync(source, 'utf8')));
}

function withoutNewer(types) {
  /** Members that several interfaces share stand in one of their own, which the data does not know. */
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
      // Whoever finds one of a kind that is newer as a whole may use all of it.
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

/** Not a number where there is none. Of some only a later one is known: "≤15". */
function release(version) {
  return Number.parseFloat(`${version}`.replace('≤', ''));
}
