// Removes the features that the oldest browsers in package.json lack from TypeScript's types for browsers, so that the
// type check reports code that uses them. `src/platform/newerBrowsers.d.ts` declares the newer features that the app
// uses only after checking that the browser has them.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { parseSync } from 'vite';
import { root } from './setup.mjs';

const load = createRequire(import.meta.url);
const { api } = load('@mdn/browser-compat-data');
const { browserslist } = load('../package.json');
const oldest = browserslist.map((browser) => browser.split(' '));
const packages = join(root, 'node_modules', '@typescript');

// If both libraries declare a type, the declaration from "dom" wins, because that library is loaded first.
writeTypesOfOldestBrowsers('dom', '');
writeTypesOfOldestBrowsers('webworker', '/// <reference lib="dom" />\n');

function writeTypesOfOldestBrowsers(library, firstLine) {
  const source = join(packages, `typescript-${process.platform}-${process.arch}`, 'lib', `lib.${library}.d.ts`);
  const folder = join(packages, `lib-${library}`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'index.d.ts'), firstLine + removeNewerFeatures(readFileSync(source, 'utf8')));
}

/** Removes the variables, functions and members that the oldest supported browsers lack. */
function removeNewerFeatures(types) {
  const { body } = parseSync('types.d.ts', types).program;
  const inheritors = findInheritors(body);
  const newerFeatures = body.flatMap((statement) => findNewerFeatures(statement, inheritors));
  // The text between two removed features is kept, without the line break and the indentation before the second one.
  const startsOfKeptParts = [0, ...newerFeatures.map(({ end }) => end)];
  const endsOfKeptParts = [...newerFeatures.map(({ start }) => types.lastIndexOf('\n', start)), types.length];
  return startsOfKeptParts.map((start, index) => types.slice(start, endsOfKeptParts[index])).join('');
}

/** Returns the parts of a declaration that the oldest supported browsers lack: the whole declaration, or some members. */
function findNewerFeatures(declaration, inheritors) {
  switch (declaration.type) {
    // An interface, such as `interface Navigator { … }`.
    case 'TSInterfaceDeclaration':
      return findNewerMembers(declaration.id.name, declaration.body.body, inheritors);
    // A function, such as `declare function fetch(input: RequestInfo): Promise<Response>`.
    case 'TSDeclareFunction':
      return isMemberSupported('Window', declaration.id.name, inheritors) ? [] : [declaration];
    case 'VariableDeclaration': {
      const { name, typeAnnotation } = declaration.declarations[0].id;
      const { members } = typeAnnotation.typeAnnotation;
      // A variable without members, such as `declare var innerWidth: number`.
      if (!members) return isMemberSupported('Window', name, inheritors) ? [] : [declaration];
      // The types declare a class as a variable with members, such as `declare var Notification: { new(title: string):
      // Notification; … }`.
      return isSupported(api[name]) ? findNewerMembers(name, members, inheritors) : [declaration];
    }
    default:
      return [];
  }
}

function findNewerMembers(owner, members, inheritors) {
  // If the oldest browsers lack the whole interface, its declaration keeps all members. Code must check that the
  // interface exists anyway, so it can't use a missing member by mistake.
  if (!isSupported(api[owner])) return [];
  return members.filter(({ key }) => key?.name && !isMemberSupported(owner, key.name, inheritors));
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
function findInheritors(declarations) {
  const inheritors = {};
  for (const { type, id, extends: parents } of declarations) {
    if (type !== 'TSInterfaceDeclaration') continue;
    for (const { expression } of parents) {
      inheritors[expression.name] = [...(inheritors[expression.name] ?? []), id.name];
    }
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
    // The app runs on Android phones, and the compatibility data has separate entries for them, such as
    // "chrome_android".
    const support = feature.__compat.support[`${browser}_android`];
    // If browsers added a feature more than once, for example first for testing, the data contains a list of periods.
    const periods = Array.isArray(support) ? support : [support];
    return periods.some((period) => includesRelease(period, Number(version)));
  });
}

/** Whether a browser release has a feature, according to one entry of the compatibility data. */
function includesRelease({ version_added: added, version_removed: removed, flags }, release) {
  // Features with flags only work after the user has switched them on in the browser's settings.
  if (flags) return false;
  const isAdded = parseRelease(added) <= release;
  const isRemoved = parseRelease(removed) <= release;
  return isAdded && !isRemoved;
}

/**
 * Returns the number of a browser release, such as 15 for "≤15" (release 15 or earlier). If a feature was never added or
 * removed, the data contains no release, and the result is infinite.
 */
function parseRelease(version) {
  const release = Number.parseFloat(`${version}`.replace('≤', ''));
  return Number.isNaN(release) ? Number.POSITIVE_INFINITY : release;
}
