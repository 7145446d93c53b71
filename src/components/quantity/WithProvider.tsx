/*
 * Passes one more named value to the components inside it, on top of the outer ones; an inner
 * value hides an outer one of the same name.
 */
import { type ReactNode, use, useMemo } from 'react';
import { type Providers, ProvidersContext } from '../text/providedValues';
import type { Product } from './product';
import type { ProductList } from './productList';

interface WithProviderProps {
  readonly name: keyof Providers;
  readonly value: Product | ProductList;
  readonly children: ReactNode;
}

export function WithProvider({ name, value, children }: WithProviderProps): ReactNode {
  const outer = use(ProvidersContext);
  // Without the memo, each render would give readers of the context a new object and render them
  // again.
  const providers = useMemo(() => ({ ...outer, [name]: value }), [outer, name, value]);
  return <ProvidersContext value={providers}>{children}</ProvidersContext>;
}
