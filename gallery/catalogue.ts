import type { Examples } from '../sample-backend/nodes';
import { createRegistryWithFirstPageLoaded } from '../src/components/registry';
import { loadVisibleThenUnseenComponents } from '../src/engine/pages/loadComponents';
import { documentedActionNames as actionNames, findActionDescription } from './actions';
import { chapterNames, findChapter, type Piece } from './chapters';
import { createPageForEachSurrounding } from './family';
import { describeRecordTables, type Table } from './tables';

/** The content of a gallery page. */
export interface Topic {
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

const files = import.meta.glob<Pick<Topic, 'about' | 'examples'>>('../src/components/*/examples/*.ts');

const components = Object.entries(files).map(([path, load]) => {
  const [name = '', , family = ''] = path.replace(/\.ts$/, '').split('/').reverse();
  return { name, family, load };
});

export const families: readonly string[] = [...new Set(components.map(({ family }) => family))];

/** The names of all gallery pages except the start page, by the group in which the navigation lists them. */
export const groups: ReadonlyMap<string, readonly string[]> = new Map([
  ['basics', [...chapterNames, 'tokens']],
  ...families.map(
    (title) => [title, components.filter(({ family }) => family === title).map(({ name }) => name)] as const,
  ),
  ['actions', actionNames],
]);

export const registry = createRegistryWithFirstPageLoaded();

const topics = new Map<string, Promise<Topic | undefined>>();

export function loadTopic(name: string): Promise<Topic | undefined> {
  const topic = topics.get(name) ?? createTopic(name);
  topics.set(name, topic);
  return topic;
}

/**
 * Loads a page of the gallery by its name. This is the name of a chapter, of an action such as "action:share_text", of a
 * family such as "family:cards", or of a component. The start page has an empty name.
 */
async function createTopic(name: string): Promise<Topic | undefined> {
  if (name.startsWith(familyPrefix)) return loadFamilyTopic(name.slice(familyPrefix.length));
  return (await loadChapterTopic(name || 'start')) ?? (await loadActionTopic(name)) ?? loadComponentTopic(name);
}

const familyPrefix = 'family:';

async function loadChapterTopic(name: string): Promise<Topic | undefined> {
  const chapter = findChapter(name);
  if (chapter) await loadVisibleThenUnseenComponents({ components: registry }, chapter.examples);
  return chapter;
}

async function loadActionTopic(name: string): Promise<Topic | undefined> {
  const description = await findActionDescription(name);
  if (!description) return undefined;
  const { parameterRecord, takesForm = false, ...content } = description;
  return { ...content, tables: describeRecordTables(parameterRecord), action: { takesForm } };
}

async function loadComponentTopic(name: string): Promise<Topic | undefined> {
  const description = await components.find((component) => component.name === name)?.load();
  if (!description) return undefined;
  // Loads the components of all examples first, so that the page has its final height from the start.
  await Promise.all([
    registry.loadIfMissing(name),
    loadVisibleThenUnseenComponents({ components: registry }, description.examples),
  ]);
  const type = registry.findLoaded(name);
  if (!type) return undefined;
  return {
    ...description,
    tables: describeRecordTables(type.definition, type.older),
    otherNames: registry.types.filter((other) => other !== name && registry.findLoaded(other) === type),
    component: { takesPadding: type.padding !== 'no' },
  };
}

async function loadFamilyTopic(family: string): Promise<Topic> {
  const members = components.filter((component) => component.family === family);
  const descriptions = await Promise.all(members.map(({ load }) => load()));
  const examples = createPageForEachSurrounding(descriptions.map(({ examples }) => examples));
  await loadVisibleThenUnseenComponents({ components: registry }, examples);
  return { examples, tables: [], isFamily: true };
}

/** Returns the name of the page in a URL's path: "button" for "/gallery/button". */
export function topicNameFromUrlPath(path: string): string {
  return decodeURIComponent(path.split('/')[2] ?? '');
}
