import type { Examples } from '../sample-backend/nodes';
import { createRegistryWithFirstPageLoaded } from '../src/components/registry';
import { loadVisibleThenUnseenComponents } from '../src/engine/pages/loadComponents';
import { documentedActionNames as actionNames, findActionDescription } from './actions';
import { chapterNames, findAndParseChapter, type Piece } from './chapters';
import { createPageForEachLayout } from './family';
import { createRecordDocumentationTables, type Table } from './tables';

/** The content of a gallery page. */
export interface GalleryPage {
  readonly about?: string;
  readonly examples: Examples;
  readonly tables: readonly Table[];
  /** The text and examples of a chapter. Only set for chapters. */
  readonly pieces?: readonly Piece[];
  /** Whether the page shows a whole family of components. */
  readonly isFamily?: boolean;
  /** Other type names that documents can use for the component. */
  readonly otherNames?: readonly string[] | undefined;
  /** Only set for components. */
  readonly component?: {
    /** Whether the component accepts padding properties such as `paddingTop`. */
    readonly takesPadding: boolean;
  };
  /** Only set for actions. */
  readonly action?: {
    /** Whether the request also contains the form fields of the page. */
    readonly takesForm: boolean;
  };
}

const files = import.meta.glob<Pick<GalleryPage, 'about' | 'examples'>>('../src/components/*/examples/*.ts');

const components = Object.entries(files).map(([path, load]) => {
  const [name = '', , family = ''] = path.replace(/\.ts$/, '').split('/').reverse();
  return { name, family, load };
});

export const families: readonly string[] = [...new Set(components.map(({ family }) => family))];

/** The names of all gallery pages except the start page, grouped as in the navigation. */
export const pageNamesByGroup: ReadonlyMap<string, readonly string[]> = new Map([
  ['basics', [...chapterNames, 'tokens']],
  ...families.map(
    (title) => [title, components.filter(({ family }) => family === title).map(({ name }) => name)] as const,
  ),
  ['actions', actionNames],
]);

export const registry = createRegistryWithFirstPageLoaded();

const galleryPages = new Map<string, Promise<GalleryPage | undefined>>();

/**
 * Loads a page of the gallery by its name, or takes it from the cache. The name is that of a chapter, of an action such
 * as "action:share_text", of a family such as "family:cards", or of a component. The start page has an empty name.
 */
export function loadGalleryPage(name: string): Promise<GalleryPage | undefined> {
  const galleryPage = galleryPages.get(name) ?? loadUncachedGalleryPage(name);
  galleryPages.set(name, galleryPage);
  return galleryPage;
}

async function loadUncachedGalleryPage(name: string): Promise<GalleryPage | undefined> {
  if (name.startsWith(familyPrefix)) return loadFamilyPage(name.slice(familyPrefix.length));
  return (await loadChapter(name || 'start')) ?? (await loadActionPage(name)) ?? loadComponentPage(name);
}

const familyPrefix = 'family:';

async function loadChapter(name: string): Promise<GalleryPage | undefined> {
  const chapter = findAndParseChapter(name);
  if (chapter) await loadVisibleThenUnseenComponents({ components: registry }, chapter.examples);
  return chapter;
}

async function loadActionPage(name: string): Promise<GalleryPage | undefined> {
  const description = await findActionDescription(name);
  if (!description) return undefined;
  const { parameterRecord, takesForm = false, ...content } = description;
  return { ...content, tables: createRecordDocumentationTables(parameterRecord), action: { takesForm } };
}

async function loadComponentPage(name: string): Promise<GalleryPage | undefined> {
  const description = await components.find((component) => component.name === name)?.load();
  if (!description) return undefined;
  // Loads the components of all examples first, so that the page has its final height from the start.
  await Promise.all([
    registry.loadIfNotLoaded(name)?.loaded,
    loadVisibleThenUnseenComponents({ components: registry }, description.examples),
  ]);
  const type = registry.findLoaded(name);
  if (!type) return undefined;
  return {
    ...description,
    tables: createRecordDocumentationTables(type.definition, type.older),
    otherNames: registry.types.filter((other) => other !== name && registry.findLoaded(other) === type),
    component: { takesPadding: type.padding !== 'no' },
  };
}

async function loadFamilyPage(family: string): Promise<GalleryPage> {
  const members = components.filter((component) => component.family === family);
  const descriptions = await Promise.all(members.map(({ load }) => load()));
  const examples = createPageForEachLayout(descriptions.map(({ examples }) => examples));
  await loadVisibleThenUnseenComponents({ components: registry }, examples);
  return { examples, tables: [], isFamily: true };
}

/** Returns the name of the page in a URL's path: "button" for "/gallery/button". */
export function galleryPathToPageName(urlPath: string): string {
  return decodeURIComponent(urlPath.split('/')[2] ?? '');
}
