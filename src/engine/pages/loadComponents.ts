import { isNode } from '../nodes/node';
import type { ComponentRegistry, ComponentType } from '../nodes/registry';
import { loadPageLookTable } from './pageLookTable';

/** So long a page waits for its components, in milliseconds. Then it shows what it has. */
const patience = 3000;
/** What is in a drawer is not seen yet. It loads after so many milliseconds, behind the page. */
const calm = 2500;

/**
 * Loads the components that a document needs, so that it appears in one go and nothing jumps when they come in.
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
  if (loading.size === 0) return undefined;
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, patience);
    void Promise.allSettled(loading).then(() => {
      clearTimeout(timer);
      resolve(undefined);
    });
  });
}
