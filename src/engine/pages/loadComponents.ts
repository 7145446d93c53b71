import { isMap } from '../../records/codecs';
import type { ComponentRegistry, ComponentType } from '../nodes/componentRegistry';
import type { LoadingCode } from '../nodes/createSharedLoaderWithRetries';
import { isNode } from '../nodes/node';
import { getTemplateCopiesOrEmpty, type StoredTemplate } from '../nodes/templates';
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
/** The copies of a template mostly need the same components, so it is enough to check this many. */
const maxCheckedCopies = 32;

/**
 * Loads the components that a document needs, so that it appears as a whole and nothing on the page moves later. The
 * components that aren't visible at first load later.
 *
 * Returns undefined if there is nothing to wait for: all visible components are loaded, or take so long that the
 * document is drawn without them.
 */
export function loadVisibleComponentsFirst(source: ComponentSource, document: unknown): Promise<unknown> | undefined {
  const { components, templates = [] } = source;
  const loadingCode = new Set<LoadingCode | undefined>();
  const startLoading = (part: object) => {
    if (isNode(part)) loadingCode.add(components.startLoadingIfMissing(part.type));
    if ('themeDataOverride' in part) loadingCode.add(startLoadingPageThemeTable());
    if ('productsProviderData' in part) loadingCode.add(components.startLoadingIfMissing('productsProvider'));
  };
  const unseenParts: object[] = [];
  visitDocument([document], templates, startLoading, (part) => unseenParts.push(part));
  if (unseenParts.length > 0) setTimeout(() => loadVisibleComponentsFirst(source, unseenParts), unseenLoadDelayMs);
  const waits = [...loadingCode].flatMap((code) => code?.waitLimit ?? []);
  return waits.length > 0 ? Promise.all(waits) : undefined;
}

/**
 * Calls `onVisible` for each object and array of a document that is visible at first, from the outermost to the
 * innermost. Calls `onUnseen` for parts that aren't, without looking into them.
 */
function visitDocument(
  part: object,
  templates: readonly StoredTemplate[],
  onVisible: (part: object) => void,
  onUnseen: (part: object) => void,
): void {
  onVisible(part);
  const copies = isMap(part) && isMap(part.template) ? getTemplateCopiesOrEmpty(templates, part) : [];
  for (const copy of copies.slice(0, maxCheckedCopies)) visitDocument(copy, templates, onVisible, onUnseen);
  // Pages have thousands of objects. `Object.entries` would create an array for each of them, which takes longer than
  // all other work here.
  for (const key in part) {
    const inner: unknown = part[key as keyof typeof part];
    // The content of `template` is only drawn as part of its copies, which were visited above.
    if (typeof inner !== 'object' || inner === null || key === 'template') continue;
    // In trays and dialogs, `child` is the button on the page, and `content` is what it opens.
    const isUnseen = unseenProperties.has(key) || (key === 'content' && 'child' in part);
    if (isUnseen) onUnseen(inner);
    else visitDocument(inner, templates, onVisible, onUnseen);
  }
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
