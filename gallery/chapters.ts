import { marked, type Token, type Tokens } from 'marked';
import type { Examples } from '../sample-backend/nodes';
import { ThemeStyles } from '../src/design/themeStyles';
import { CallParameters, CompanionParameters } from '../src/engine/actions/callParameters';
import { ActionDefinition } from '../src/engine/actions/records';
import { ActionResponse } from '../src/engine/actions/response';
import { NodeDefinition } from '../src/engine/nodes/node';
import { PageScaffold } from '../src/engine/pages/pageScaffold';
import { AppConfiguration } from '../src/network/configuration';
import smallestShop from './smallestShop.mjs?raw';
import { createRecordDocumentationTables, type Property, type Table } from './tables';

/** A part of a chapter: text, code to copy, or a document. A document is drawn as an example, beside its JSON. */
export type Piece =
  | { readonly html: string }
  | { readonly code: string }
  | { readonly document: Examples[string]; readonly caption: string };

/**
 * The chapters of the manual in their reading order. Each function returns the tables of the records that the chapter
 * describes.
 */
const tables: Readonly<Record<string, () => readonly Table[]>> = {
  'smallest-shop': () => [],
  'product-page': () => [],
  payment: () => [],
  recipes: () => [],
  page: () => createRecordDocumentationTables(PageScaffold),
  node: describeNodeTables,
  action: () => [
    ...createRecordDocumentationTables(ActionDefinition),
    ...[CallParameters, CompanionParameters].flatMap((table) =>
      createRecordDocumentationTables(table, undefined, 'parameters'),
    ),
  ],
  answer: () => createRecordDocumentationTables(ActionResponse),
  configuration: () => createRecordDocumentationTables(AppConfiguration, undefined, 'action.save'),
  requests: () => [],
  state: () => [],
  forms: () => [],
  themes: () => createRecordDocumentationTables(ThemeStyles, undefined, 'styles'),
  'your-name': () => [],
  settings: () => [],
  'sign-in': () => [],
  consent: () => [],
  'outside-services': () => [],
  'web-pages': () => [],
  'when-something-is-wrong': () => [],
  'into-the-world': () => [],
};
export const chapterNames: readonly string[] = Object.keys(tables);

const files = import.meta.glob<string>('./chapters/*.md', { query: '?raw', import: 'default', eager: true });

interface Chapter {
  readonly pieces: readonly Piece[];
  readonly examples: Examples;
  readonly tables: readonly Table[];
}

/** Returns a chapter by its name. "start" is the introduction of the manual. */
export function findAndParseChapter(name: string): Chapter | undefined {
  const text = files[`./chapters/${name}.md`];
  if (text === undefined) return undefined;
  const pieces = parsePieces(text.replace('{smallestShop.mjs}', () => smallestShop.trim()));
  const examples = pieces.flatMap((piece) => ('caption' in piece ? [[piece.caption, piece.document]] : []));
  return { pieces, examples: Object.fromEntries(examples), tables: tables[name]?.() ?? [] };
}

/** Returns the title of a chapter, such as "Name and logo" for "your-name". */
export function findTitleInChapterFile(chapterName: string): string | undefined {
  return /^# (.+)/.exec(files[`./chapters/${chapterName}.md`] ?? '')?.[1];
}

/** Chapters with fewer headings are short enough to read without a table of contents. */
const minHeadingsForContents = 4;

/** Splits the Markdown text of a chapter into pieces. A long chapter gets a table of contents below its introduction. */
function parsePieces(text: string): readonly Piece[] {
  const tokens = marked.lexer(text);
  const pieces = addLineIds(tokens.map(parsePiece));
  const headings = tokens.filter(isSectionHeading);
  if (headings.length < minHeadingsForContents) return pieces;
  const introductionIndex = tokens.findIndex(({ type }) => type === 'paragraph');
  const contents = createTableOfContents(headings);
  return pieces.map((piece, index) =>
    index === introductionIndex && 'html' in piece ? { html: piece.html + contents } : piece,
  );
}

function parsePiece(token: Token): Piece {
  if (isSectionHeading(token))
    return { html: `<h2 id="${createHeadingId(token)}">${marked.parseInline(token.text)}</h2>` };
  return token.type === 'code' ? parseCodeBlock(token as Tokens.Code) : { html: marked.parser([token]) };
}

/** Gives each paragraph, list item and table row an ID such as "line-7", so that search results can link to it. */
function addLineIds(pieces: readonly Piece[]): readonly Piece[] {
  let lineCount = 0;
  const addIds = (html: string) => html.replace(/<(h\d|p|li|tr)>/g, (_, tag) => `<${tag} id="line-${++lineCount}">`);
  return pieces.map((piece) => ('html' in piece ? { html: addIds(piece.html) } : piece));
}

/**
 * A code block with a caption contains a document. The caption comes after the language: "json Two buttons" has the
 * caption "Two buttons".
 */
function parseCodeBlock({ lang = '', text }: Tokens.Code): Piece {
  const [, caption] = /^json (.+)/.exec(lang) ?? [];
  return caption ? { document: JSON.parse(text), caption } : { code: text };
}

function isSectionHeading(token: Token): token is Tokens.Heading {
  return token.type === 'heading' && token.depth === 2;
}

/** Returns the ID of a heading in the format that code hosts use, such as "in-which-order" for "In which order?". */
function createHeadingId({ text }: Tokens.Heading): string {
  return text
    .toLowerCase()
    .replace(/[^\w\s-]/g, '')
    .replace(/\s+/g, '-');
}

/** Returns the table of contents of a long chapter: a list of links to the headings. */
function createTableOfContents(headings: readonly Tokens.Heading[]): string {
  const links = headings.map(
    (heading) => `<li><a href="#${createHeadingId(heading)}">${marked.parseInline(heading.text)}</a></li>`,
  );
  return `<nav aria-label="On this page"><ul>${links.join('')}</ul></nav>`;
}

/** Properties that every node can have, and that documents write inside `parameters`. */
const commonParameters = ['context', 'nodeId', 'stateObservers'];

/**
 * Returns the tables that describe the properties of a node. The properties that documents write inside `parameters`
 * have a table of their own.
 */
function describeNodeTables(): readonly Table[] {
  const [node, ...nestedTables] = createRecordDocumentationTables(NodeDefinition);
  if (!node) return [];
  const isParameter = ({ name }: Property) => commonParameters.includes(name);
  const parameters = {
    name: 'parameters',
    path: 'parameters',
    about: 'Any component takes these besides its own.',
    properties: node.properties.filter(isParameter),
  };
  const nodeWithoutParameters = { ...node, properties: node.properties.filter((property) => !isParameter(property)) };
  return [nodeWithoutParameters, parameters, ...nestedTables.map(addParametersToPath)];
}

/**
 * Puts "parameters" in front of a table's path if the property belongs inside `parameters` in a document:
 * "context.contextData" becomes "parameters.context.contextData".
 */
function addParametersToPath(table: Table): Table {
  const [property = ''] = table.path.split('.');
  return commonParameters.includes(property) ? { ...table, path: `parameters.${table.path}` } : table;
}
