import { isNode } from '../nodes/node';
import type { ComponentRegistry, ComponentType } from '../nodes/registry';
import { loadPageLookTable } from './pageLookTable';

/** What is in a drawer is not seen yet. It loads after so many milliseconds, behind the page. */
const calm = 2500;

/**
 * Loads the components that a document needs, so that it appears in one go and nobody orders what they can't see yet.
 * Undefined when all are there already.
 */
export function loadComponents(
  registry: ComponentRegistry<ComponentType>,
  document: unknown,
): Promise<unknown> | undefined {
  const loading = new Set<Promise<void>>();
  const visit = (value: unknown): void => {
    if (typeof value !== 'object' || value === null) return;
    const needed = isNode(value) ? registry.load(value.type) : undefined;
    const look = 'themeDataOverride' in value ? loadPageLookTable() : undefined;
    const products = 'productsProviderData' in value ? registry.load('productsProvider') : undefined;
    for (const part of [needed, look, products]) if (part) loading.add(part);
    for (const [key, inner] of Object.entries(value)) {
      if (key === 'drawer') setTimeout(() => loadComponents(registry, inner), calm);
      else visit(inner);
    }
  };
  visit(document);
  return loading.size > 0 ? Promise.allSettled(loading) : undefined;
}
