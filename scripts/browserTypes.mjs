// Removes features from TypeScript's types for browsers if the oldest browsers in package.json lack them, so that the
// type check reports code that uses them. `src/platform/newerBrowsers.d.ts` declares the newer features that the app
// uses only where they exist.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { root } from './setup.mjs';

const load = createRequire(import.meta.url);
const { api } = load('@mdn/browser-compat-data');
const { browserslist } = load('../package.json');
const oldest = browserslist.map((browser) => browser.split(' '));
const packages = join(root, 'node_modules', '@typescript');

// If both libraries declare a type, the declaration from "dom" wins, because that library is loaded first.
write('dom', '');
write('webworker', '/// <reference lib="dom" />\n');

function write(library, before) {
  const source = join(packages, `typescript-${process.platform}-${process.arch}`, 'lib', `lib.${library}.d.ts`);
  const folder = join(packages, `lib-${library}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'index.d.ts'), before + removeNewerFeatures(readFileSync(source, 'utf8')));
}

/** Removes the variables, functions and members that the oldest browsers don't support. */
function removeNewerFeatures(types) {
  const inheritors = findInheritors(types);
  // Matches `declare var Notification: { new(title: string): Notification; };`, which takes several lines.
  const constructorPattern = /^declare var (\w+): \{\n.*?^\};\n/gms;
  // Matches, for example, `declare function fetch(input: RequestInfo): Promise<Response>;`.
  const globalPattern = /^declare (?:var|function) (\w+)[:(].*;\n/gm;
  // Matches, for example, `interface Navigator { … }` or `declare var Notification: { … }`.
  const declarationWithMembersPattern = /^(?:interface|declare var) (\w+)\b.*?^\}/gms;
  return types
    .replace(constructorPattern, (text, name) => (isSupported(api[name]) ? text : ''))
    .replace(globalPattern, (text, name) => (isMemberSupported('Window', name, inheritors) ? text : ''))
    .replace(declarationWithMembersPattern, (text, name) => removeNewerMembers(text, name, inheritors));
}

/** Returns the declaration of an interface without the members that the oldest supported browsers don't have. */
function removeNewerMembers(declaration, owner, inheritors) {
  // If the oldest browsers lack the whole interface, its members stay: code must check that the interface exists before
  // it can use any of them.
  if (!isSupported(api[owner])) return declaration;
  // Matches, for example, `readonly clipboard: Clipboard;` or `share(data?: ShareData): Promise<void>;`.
  const memberPattern = /^ {4}(?:readonly |get |set )?(\w+)\??[(:<].*\n/gm;
  return declaration.replace(memberPattern, (line, member) =>
    isMemberSupported(owner, member, inheritors) ? line : '',
  );
}

/**
 * Whether the oldest supported browsers have this member, in the interface itself or in one that inherits from it.
 * Members without compatibility data, such as the constant `Node.ELEMENT_NODE`, count as supported.
 */
function isMemberSupported(owner, member, inheritors) {
  const features = [owner, ...(inheritors[owner] ?? [])]
    .map((name) => api[name]?.[member] ?? api[name]?.[`${member}_static`])
    .filter(Boolean);
  return features.length === 0 || features.some(isSupported);
}

/**
 * Maps each interface to the interfaces that extend it. Some interfaces only exist to share members, such as `Body`.
 * The compatibility data lists their members under the inheriting interfaces, such as `Request` and `Response`.
 */
function findInheritors(types) {
  const inheritors = {};
  for (const [, name, parents] of types.matchAll(/^interface (\w+) extends (.+) \{/gm)) {
    for (const parent of parents.split(', ')) inheritors[parent] = [...(inheritors[parent] ?? []), name];
  }
  return inheritors;
}

/**
 * Whether the oldest supported version of every browser has a feature. Features without compatibility data count as
 * supported.
 */
function isSupported(feature) {
  if (!feature?.__compat) return true;
  return oldest.every(([browser, version]) => {
    const releases = [feature.__compat.support[`${browser}_android`]].flat();
    return releases.some(({ version_added: added, version_removed: removed, flags }) => {
      const isRemoved = parseRelease(removed) <= Number(version);
      return !flags && parseRelease(added) <= Number(version) && !isRemoved;
    });
  });
}

/**
 * Returns the number of a release, or NaN if the feature has none. "≤15" means that the feature exists since release 15
 * or earlier.
 */
function parseRelease(version) {
  return Number.parseFloat(`${version}`.replace('≤', ''));
}
