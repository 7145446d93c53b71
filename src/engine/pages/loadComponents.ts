import { isMap } from '../../records/codecs';
import type { ComingPart } from '../nodes/latePart';
import { isNode } from '../nodes/node';
import type { ComponentRegistry, ComponentType } from '../nodes/registry';
import { copiesOf, type StoredTemplate } from '../nodes/templates';
import { comingPageLook } from './pageLookTable';

interface Surroundings {
  readonly components: ComponentRegistry<ComponentType>;
  readonly templates?: readonly StoredTemplate[];
}

/** A drawer, a tray, and what an action will put into the page, are not seen yet. They load after so many milliseconds. */
const unseen: ReadonlySet<string> = new Set(['drawer', 'partialUpdates', 'partialUpdatesFallback']);
const calm = 2500;
/** Of a template's copies so many tell what the others need, too. */
const fewCopies = 32;

/**
 * Loads the components that a document needs, so that it appears in one go and moves nothing around it. Undefined when there
 * is nothing to wait for: all are there, or have taken so long that they come by themselves, each in its own place.
 */
export function loadComponents(around: Surroundings, document: unknown): Promise<unknown> | undefined {
  const { components, templates = [] } = around;
  const parts = new Set<ComingPart | undefined>();
  const later: unknown[] = [];
  const visit = (value: object): void => {
    if (isNode(value)) parts.add(components.coming(value.type));
    if ('themeDataOverride' in value) parts.add(comingPageLook());
    if ('productsProviderData' in value) parts.add(components.coming('productsProvider'));
    const copies = isMap(value) && isMap(value.template) ? copiesOf(templates, value) : [];
    for (const copy of copies.slice(0, fewCopies)) visit(copy);
    // Pages have thousands of maps, and a list of entries for each would take longer than all the rest.
    for (const key in value) {
      const inner: unknown = value[key as keyof typeof value];
      if (typeof inner !== 'object' || inner === null) continue;
      // The "child" opens the tray with the "content".
      if (unseen.has(key) || (key === 'content' && 'child' in value)) later.push(inner);
      // What fills a template shows in its copies.
      else if (key !== 'template') visit(inner);
    }
  };
  visit([document]);
  if (later.length > 0) setTimeout(() => loadComponents(around, later), calm);
  const awaited = [...parts].flatMap((part) => part?.patience ?? []);
  return awaited.length > 0 ? Promise.all(awaited) : undefined;
}

/** Whether shoppers fill in or set something in this part of a document. */
export function isFilledIn(around: Surroundings, part: unknown): boolean {
  if (typeof part !== 'object' || part === null) return false;
  if (isNode(part) && around.components.isFilledIn(part.type)) return true;
  const copies = isMap(part) && isMap(part.template) ? copiesOf(around.templates ?? [], part) : [];
  const inner = Object.entries(part).flatMap(([name, value]) => (unseen.has(name) ? [] : [value]));
  return [...copies, ...inner].some((value) => isFilledIn(around, value));
}

/** Goes on as soon as the components that a document needs are there. */
export function withComponents(...[around, document, then]: [...Parameters<typeof loadComponents>, () => void]) {
  const code = loadComponents(around, document);
  return code ? code.then(then) : then();
}
