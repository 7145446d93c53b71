import { isMap } from '../../records/codecs';
import type { ComponentRegistry, ComponentType } from '../nodes/componentRegistry';
import type { LoadingCode } from '../nodes/createSharedLoader';
import { isNode } from '../nodes/node';
import { expandTemplateOrEmpty, type StoredTemplate } from '../nodes/templates';
import { loadPageThemeTable } from './pageThemeTable';

interface ComponentSource {
  readonly components: ComponentRegistry<ComponentType>;
  readonly templates?: readonly StoredTemplate[];
}

/** A drawer, a tray, and what an action will put into the page, are not seen yet. They load after so many milliseconds. */
const unseenProperties: ReadonlySet<string> = new Set(['drawer', 'partialUpdates', 'partialUpdatesFallback']);
const unseenLoadDelayMs = 2500;
/** Of a template's copies so many tell what the others need, too. */
const maxCheckedCopies = 32;

/**
 * Loads the components that a document needs, so that it appears in one go and moves nothing around it. Undefined when there
 * is nothing to wait for: all are there, or have taken so long that they come by themselves, each in its own place.
 */
export function loadComponents(source: ComponentSource, document: unknown): Promise<unknown> | undefined {
  const { components, templates = [] } = source;
  const parts = new Set<LoadingCode | undefined>();
  const later: unknown[] = [];
  const visit = (value: object): void => {
    if (isNode(value)) parts.add(components.startLoading(value.type));
    if ('themeDataOverride' in value) parts.add(loadPageThemeTable());
    if ('productsProviderData' in value) parts.add(components.startLoading('productsProvider'));
    const copies = isMap(value) && isMap(value.template) ? expandTemplateOrEmpty(templates, value) : [];
    for (const copy of copies.slice(0, maxCheckedCopies)) visit(copy);
    // Pages have thousands of maps, and a list of entries for each would take longer than all the rest.
    for (const key in value) {
      const inner: unknown = value[key as keyof typeof value];
      if (typeof inner !== 'object' || inner === null) continue;
      // The "child" opens the tray with the "content".
      if (unseenProperties.has(key) || (key === 'content' && 'child' in value)) later.push(inner);
      // What fills a template shows in its copies.
      else if (key !== 'template') visit(inner);
    }
  };
  visit([document]);
  if (later.length > 0) setTimeout(() => loadComponents(source, later), unseenLoadDelayMs);
  const awaited = [...parts].flatMap((part) => part?.waitLimit ?? []);
  return awaited.length > 0 ? Promise.all(awaited) : undefined;
}

/** Whether shoppers fill in or set something in this part of a document. */
export function containsInput(source: ComponentSource, part: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  if (isNode(part) && source.components.isInputType(part.type)) return true;
  const copies = isMap(part) && isMap(part.template) ? expandTemplateOrEmpty(source.templates ?? [], part) : [];
  const inner = Object.entries(part).flatMap(([name, value]) => (unseenProperties.has(name) ? [] : [value]));
  return [...copies, ...inner].some((value) => containsInput(source, value));
}

/** Goes on as soon as the components that a document needs are there. */
export function runWhenComponentsLoaded(
  ...[source, document, then]: [...Parameters<typeof loadComponents>, () => void]
) {
  const code = loadComponents(source, document);
  return code ? code.then(then) : then();
}
