/*
 * Holds the gallery's pages and the manual's chapters against the app's own code, to notice when
 * one changes without the other. `loadGalleryPage` supplies descriptions, tables, examples and
 * pieces of text or code, which are compared with the component registry, the action names, the
 * advice of `ResponseChecker` and the readers of settings. Several tests collect what is wrong in
 * a list and expect it to be empty, so a failure names the culprits.
 */
import { expect, test, vi } from 'vitest';
import { ResponseChecker } from '../src/developer/advice';
import { ActionResponse } from '../src/engine/actions/response';
import { AppConfiguration } from '../src/network/configuration';
import { testDevice } from '../src/platform/testing';
import type { JsonMap } from '../src/records/codecs';
import { actionNames } from '../src/services/actions/actionHandlers';
import { decryptPrefixedEntriesAndStripPrefix } from '../src/services/configuration/decryptSection';
import { fetchFlags } from '../src/services/configuration/flagService';
import { sectionNames } from '../src/services/configuration/sections';
import { loadGalleryPage, pageNamesByGroup, registry } from './catalogue';
import { chapterNames } from './chapters';

const names = [...pageNamesByGroup.values()].flat().filter((name) => name !== 'tokens');

test('every component type is described on a page, under this name or another', async () => {
  await Promise.all(registry.types.map((type) => registry.loadIfNotLoaded(type)?.loaded));
  const galleryPages = await Promise.all(names.map(loadGalleryPage));
  const describedTypes = names.map((name, index) =>
    galleryPages[index]?.about ? registry.findLoaded(name) : undefined,
  );
  // Compares the loaded components, not their names. If two names lead to the same component, a
  // description under one of them covers both.
  expect(registry.types.filter((type) => !describedTypes.includes(registry.findLoaded(type)))).toEqual([]);
});

test.each(['', ...chapterNames])('the links of the chapter "%s" lead to existing pages and headings', async (name) => {
  const pieces = (await loadGalleryPage(name))?.pieces ?? [];
  // Links within the chapter get its name first: in the chapter "forms", `href="#days"` becomes
  // `href="/gallery/forms#days"`, so one pattern finds both sorts.
  const links = pieces.flatMap((piece) =>
    'html' in piece
      ? [...piece.html.replaceAll('href="#', `href="/gallery/${name}#`).matchAll(/href="\/gallery\/([^"]*)"/g)]
      : [],
  );
  const exists = async (link: string) => {
    const [chapter = '', heading] = link.split('#');
    const pieces = (await loadGalleryPage(chapter))?.pieces ?? [];
    const hasHeading = pieces.some((piece) => 'html' in piece && piece.html.includes(`<h2 id="${heading}">`));
    return [...names, 'tokens'].includes(chapter) && (heading === undefined || hasHeading);
  };
  const wrong = (await Promise.all(links.map(async ([, link = '']) => ((await exists(link)) ? [] : link)))).flat();
  // A chapter that failed to load would have no links and so no wrong ones. `isWritten` makes the
  // test fail in this case.
  expect({ isWritten: pieces.length > 0, wrong }).toEqual({ isWritten: true, wrong: [] });
});

test('every action has a description, and an example if it has an effect', async () => {
  const galleryPages = await Promise.all(actionNames.map(async (name) => [name, await loadGalleryPage(name)] as const));
  const undocumented = galleryPages.filter(([, galleryPage]) => {
    const isIdle = /^Does nothing|^Only builds/.test(galleryPage?.about ?? '');
    return !galleryPage?.about || (!isIdle && Object.keys(galleryPage.examples).length === 0);
  });
  expect(undocumented.map(([name]) => name)).toEqual([]);
});

test('tables describe shared parameters, the type of an action, the operators of a record, nested lists and styles', async () => {
  const listProperties = async (name: string) => {
    const [table] = (await loadGalleryPage(name))?.tables ?? [];
    return table?.properties.map((property) => [property.name, property.about !== undefined]);
  };
  // Each pair holds a property's name and whether it has a description. The order counts too: an
  // action's own parameters, such as `country`, must come before these.
  const shared = ['url', 'type', '*'].map((name) => [name, true]);
  expect(await listProperties('action:fetch_or_reload')).toEqual(shared);
  expect(await listProperties('action:change_country')).toEqual([['country', true], ...shared]);
  expect(await listProperties('action')).toContainEqual(['type', true]);
  const steps = (await loadGalleryPage('action'))?.tables.find(({ path }) => path === 'mathematicalReactions');
  const operation = steps?.properties.find(({ name }) => name === 'operation');
  expect(operation?.takes.members).toEqual(['sum', 'subtract', 'multiply', 'divide']);
  const [rows] = (await loadGalleryPage('table'))?.tables[0]?.properties ?? [];
  expect(rows?.takes).toEqual({ typeName: 'node', page: 'node', arrayDepth: 2 });
  const radio = (await loadGalleryPage('themes'))?.tables.find(({ path }) => path === 'styles.radioButton');
  expect(radio?.properties[0]).toMatchObject({ name: 'paddingTop', about: 'Has no effect.' });
});

/** Warnings that an example causes on purpose, to show a property that has no effect. */
const expectedWarnings: Readonly<Record<string, readonly string[]>> = {
  textView: ['textView: There is no property "lineThrough".'],
};

test.each(names)('the examples of "%s" contain no property without an effect', async (name) => {
  const examples = Object.values((await loadGalleryPage(name))?.examples ?? {});
  // `flat` turns a single node into a list and leaves a list as it is. The detour through JSON
  // drops properties that are undefined, as sending the example would.
  const advice = examples.map((example) =>
    new ResponseChecker().checkNextResponse({ render: JSON.parse(JSON.stringify([example].flat())) }),
  );
  // The comparison is exact, so an expected warning that no longer appears makes the test fail as
  // well.
  expect((await Promise.all(advice)).flat()).toEqual(expectedWarnings[name] ?? []);
});

const cart = { parameters: { context: { id: 'cart', contextData: [{ path: 'label', value: '' }] } } };
const replaced = ['order', 'sum'].map((nodeId) => ({ parameters: { nodeId } }));

test.each(chapterNames)('the responses in the chapter "%s" contain no mistakes', async (name) => {
  // Only code that starts with the key "action" or "render" counts as a response. Other code, for
  // example an import, isn't parsed.
  const responses = (await readCode(name)).filter((text) => /^\{\s*"(action|render)"/.test(text));
  const pages = Object.values((await loadGalleryPage(name))?.examples ?? {}).flat();
  const report = vi.fn();
  for (const response of responses.map((text) => JSON.parse(text))) {
    AppConfiguration.read(ActionResponse.read(response, report).action?.save ?? {}, report);
    // Each response gets a new checker, so that nodes of an earlier response can't hide a mistake
    // in a later one.
    const advisor = new ResponseChecker();
    // First checks a page with all nodes and states that the chapter's responses refer to. Otherwise, the checker would
    // report them as missing.
    await advisor.checkNextResponse({ render: [...pages, cart, ...replaced] });
    for (const advice of await advisor.checkNextResponse(response)) report(advice);
  }
  expect(report.mock.calls).toEqual([]);
});

/** Returns the code in a chapter that isn't an example. */
async function readCode(chapter: string): Promise<readonly string[]> {
  return ((await loadGalleryPage(chapter))?.pieces ?? []).flatMap((piece) => ('code' in piece ? piece.code : []));
}

const adviceSources = import.meta.glob<string>(['../src/developer/advice*.ts', '!**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
});

test('the manual lists all advice that the console gives, with an example', async () => {
  const lines = (await import('./chapters/when-something-is-wrong.md?raw')).default.split('\n');
  // Sentences contain values, which are different in the manual's examples. So only the parts between the values are
  // compared.
  const texts = Object.values(adviceSources).flatMap((code) => code.match(/(?<=[ ([](['`]))[^'`\n]+(?=\1)/g) ?? []);
  // For example, `There is no property "${name}".` is split into `There is no property "` and
  // `".`. It counts as a sentence because one part has three words in a row. Keys and other short
  // strings drop out.
  const sentences = texts
    .map((text) => text.split(/\$\{.*?\}+/))
    .filter((parts) => parts.some((part) => /\w\.$|\w \w+ \w/.test(part)));
  const isTold = (parts: readonly string[]) => lines.some((line) => parts.every((part) => line.includes(part.trim())));
  // If the patterns above stopped matching, the list of untold sentences would be empty and the
  // test would pass without comparing anything.
  expect(sentences.length).toBeGreaterThan(25);
  expect(sentences.filter((parts) => !isTold(parts))).toEqual([]);
});

test('the app accepts the settings in the manual, and decrypts what the manual’s code has encrypted', async () => {
  const code = [...(await readCode('settings')), ...(await readCode('sign-in'))];
  const answers = code.filter((text) => text.startsWith('{')).map((text) => JSON.parse(text));
  const report = vi.fn();
  for (const answer of answers) {
    vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(Response.json(answer));
    const settings = { flagServiceUrl: 'https://shop.example/flags', flagKey: '' };
    const sections = await fetchFlags({ settings, device: testDevice(), flags: sectionNames, report });
    // A section is the variable that bears the name of its flag: `{ "a": { "variables": { "a": x }
    // } }` must become `{ "a": x }`.
    const expectedSections = Object.entries<Record<string, JsonMap>>(answer).map(([name, { variables }]) => [
      name,
      variables?.[name],
    ]);
    expect(sections).toEqual(Object.fromEntries(expectedSections));
  }
  // The number is checked too, because without answers the loop would compare nothing.
  expect([answers.length, report.mock.calls]).toEqual([2, []]);

  const [encryption = ''] = code.filter((text) => text.startsWith('import'));
  // Runs the manual's code as a module. The encoding keeps characters such as "#" or "%" from
  // changing the meaning of the URL.
  const { encrypted } = await import(/* @vite-ignore */ `data:text/javascript,${encodeURIComponent(encryption)}`);
  const passphrase = 'SixteenOrMoreLetters';
  // The accents show whether text beyond ASCII survives, and the name `encrypted_key` must lose
  // its prefix.
  expect(
    await decryptPrefixedEntriesAndStripPrefix({ encrypted_key: encrypted('été 1', passphrase) }, passphrase),
  ).toEqual({
    key: 'été 1',
  });
});
