import { isMap } from '../../records/codecs';
import type { ComponentRegistry, ComponentType } from '../nodes/componentRegistry';
import type { LoadingCode } from '../nodes/createSharedLoaderWithRetries';
import { isNode } from '../nodes/node';
import { getTemplateCopiesOrEmpty, type StoredTemplate } from '../nodes/templates';
import { loadPageThemeTable } from './pageThemeTable';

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
/** The copies of a template mostly need the same components, so it is enough to check this many. */
const maxCheckedCopies = 32;

/**
 * Loads the components that a document needs, so that it appears as a whole and nothing on the page moves later.
 *
 * Returns undefined if there is nothing to wait for: all components are loaded, or take so long that the document is
 * drawn without them.
 */
export function loadVisibleComponentsFirst(source: ComponentSource, document: unknown): Promise<unknown> | undefined {
  const { loadingCode, unseenParts } = startLoadingVisibleComponents(source, document);
  if (unseenParts.length > 0) setTimeout(() => loadVisibleComponentsFirst(source, unseenParts), unseenLoadDelayMs);
  const waits = [...loadingCode].flatMap((code) => code?.waitLimit ?? []);
  return waits.length > 0 ? Promise.all(waits) : undefined;
}

/** Starts to load the components that are visible at first. Returns the other parts of the document as `unseenParts`. */
function startLoadingVisibleComponents({ components, templates = [] }: ComponentSource, document: unknown) {
  const loadingCode = new Set<LoadingCode | undefined>();
  const unseenParts: unknown[] = [];
  const visit = (value: object): void => {
    if (isNode(value)) loadingCode.add(components.startLoading(value.type));
    if ('themeDataOverride' in value) loadingCode.add(loadPageThemeTable());
    if ('productsProviderData' in value) loadingCode.add(components.startLoading('productsProvider'));
    const copies = isMap(value) && isMap(value.template) ? getTemplateCopiesOrEmpty(templates, value) : [];
    for (const copy of copies.slice(0, maxCheckedCopies)) visit(copy);
    // Pages have thousands of objects. `Object.entries` would create an array for each of them, which takes longer than
    // all other work here.
    for (const key in value) {
      const inner: unknown = value[key as keyof typeof value];
      if (typeof inner !== 'object' || inner === null) continue;
      // In trays and dialogs, `child` is the button on the page, and `content` is what it opens.
      const isUnseen = unseenProperties.has(key) || (key === 'content' && 'child' in value);
      if (isUnseen) unseenParts.push(inner);
      // The content of `template` is only drawn as part of its copies, which were checked above.
      else if (key !== 'template') visit(inner);
    }
  };
  visit([document]);
  return { loadingCode, unseenParts };
}

/** Whether a part of a document contains a component in which shoppers enter or choose something. */
export function containsInput(source: ComponentSource, part: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  if (isNode(part) && source.components.isInputType(part.type)) return true;
  const copies = isMap(part) && isMap(part.template) ? getTemplateCopiesOrEmpty(source.templates ?? [], part) : [];
  const inner = Object.entries(part).flatMap(([name, value]) => (unseenProperties.has(name) ? [] : [value]));
  return [...copies, ...inner].some((value) => containsInput(source, value));
}

/** Runs a function when the components that a document needs are loaded. If they already are, it runs at once. */
export function runWhenComponentsLoaded(source: ComponentSource, document: unknown, run: () => void) {
  const loading = loadVisibleComponentsFirst(source, document);
  return loading ? loading.then(run) : run();
}
