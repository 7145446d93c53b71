import type { ComponentRegistry, ComponentType } from '../nodes/componentRegistry';
import { isNode } from '../nodes/node';
import { getFilledTemplateCopiesOrNone, type StoredTemplate } from '../nodes/templates';
import { startLoadingPageThemeTable } from './pageThemeTable';

interface ComponentSource {
  readonly components: ComponentRegistry<ComponentType>;
  readonly templates?: readonly StoredTemplate[];
}

/**
 * Properties whose content isn't visible at first: a drawer, and nodes that an action will put into the page. Their
 * components load after `unseenLoadDelayMs`.
 */
const unseenProperties: ReadonlySet<string> = new Set(['drawer', 'partialUpdates', 'partialUpdatesFallback']);
const unseenLoadDelayMs = 2500;
/**
 * The maximum number of copies of a template that are searched for components to load. Any further copies mostly need
 * the same components.
 */
const maxCheckedCopies = 32;

/**
 * Loads the components that a document needs. The visible ones are loaded immediately, so that the document appears as
 * a whole and nothing moves later. The others are loaded after `unseenLoadDelayMs`.
 *
 * Returns a promise for the visible components. Returns undefined if they are already loaded, or if the wait for them
 * has already timed out and the document is drawn without them.
 */
export function loadVisibleThenUnseenComponents(
  source: ComponentSource,
  document: unknown,
): Promise<unknown> | undefined {
  const { visible, unseen } = separateUnseenParts([document], source.templates ?? []);
  if (unseen.length > 0) setTimeout(() => loadVisibleThenUnseenComponents(source, unseen), unseenLoadDelayMs);
  const delays = startLoadingCode(source.components, visible).flatMap((code) => code?.pageDelay ?? []);
  return delays.length > 0 ? Promise.all(delays) : undefined;
}

/**
 * Starts to load the code that parts of a document need: the code of their components, and the code for the page
 * properties `productsProviderData` and `themeDataOverride`.
 */
function startLoadingCode(components: ComponentSource['components'], parts: readonly object[]) {
  const types = new Set(parts.filter(isNode).map(({ type }) => type));
  // A page with `productsProviderData` is drawn inside a "productsProvider", although its document doesn't contain this
  // component.
  if (parts.some((part) => 'productsProviderData' in part)) types.add('productsProvider');
  const loadingCode = [...types].map((type) => components.loadIfNotLoaded(type));
  const hasOwnTheme = parts.some((part) => 'themeDataOverride' in part);
  return hasOwnTheme ? [...loadingCode, startLoadingPageThemeTable()] : loadingCode;
}

/**
 * Splits a document into parts that are visible at first, and parts that are hidden at first, such as a drawer.
 * `visible` lists every visible object and array, including nested ones. `unseen` only lists the outermost hidden
 * objects. These are split in the same way when it is time to load them.
 */
function separateUnseenParts(document: object, templates: readonly StoredTemplate[]) {
  const visible: object[] = [];
  const unseen: object[] = [];
  const visit = (part: object) => {
    visible.push(part);
    // A `template` is copied and drawn once for each item, such as a product. The document doesn't contain the copies,
    // so they are visited separately, and `template` itself is skipped below.
    const copies = getFilledTemplateCopiesOrNone(templates, part);
    for (const copy of copies.slice(0, maxCheckedCopies)) visit(copy);
    // Pages have thousands of objects. `Object.entries` would create an array for each of them, which takes longer than
    // all other work here.
    for (const key in part) {
      const inner: unknown = part[key as keyof typeof part];
      if (typeof inner !== 'object' || inner === null || key === 'template') continue;
      if (isHiddenAtFirst(key, part)) unseen.push(inner);
      else visit(inner);
    }
  };
  visit(document);
  return { visible, unseen };
}

function isHiddenAtFirst(property: string, owner: object): boolean {
  // In trays and dialogs, `child` is the button on the page, and `content` is what it opens.
  return unseenProperties.has(property) || (property === 'content' && 'child' in owner);
}

/** Whether a part of a document contains a component in which shoppers enter or choose something. */
export function doesDocumentPartContainInput(source: ComponentSource, documentPart: unknown): boolean {
  if (typeof documentPart !== 'object' || documentPart === null) return false;
  if (isNode(documentPart) && source.components.isInputType(documentPart.type)) return true;
  const copies = getFilledTemplateCopiesOrNone(source.templates ?? [], documentPart);
  const inner = Object.entries(documentPart).flatMap(([name, value]) => (unseenProperties.has(name) ? [] : [value]));
  return [...copies, ...inner].some((value) => doesDocumentPartContainInput(source, value));
}

/**
 * Runs a function when the components that a document needs are loaded. If they are already loaded, the function runs
 * at once.
 */
export function runNowOrAfterLoadingComponents(source: ComponentSource, document: unknown, run: () => void) {
  const loading = loadVisibleThenUnseenComponents(source, document);
  return loading ? loading.then(run) : run();
}
