import { use, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { Reports } from '../../engine/actions/reports';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { JsonMap } from '../../records/kinds';
import { ProvidersContext } from '../text/providedValues';
import type { Around } from './picker';
import { Product } from './product';
import { ProductList } from './productList';
import type { PickerPage } from './quantityModel';

interface Properties {
  /** The node's parameters as they came. The same map says nothing new. */
  readonly parameters: JsonMap;
  readonly identifier?: string | undefined;
  readonly replacementKey?: string | undefined;
}

/** What a component holds and does, without its looks. */
interface Model<P> {
  /** The shopper has changed something that the page's document can't know yet. */
  readonly isAhead: boolean;
  /** It is on screen; the result ends that. */
  attach(around: Around): () => void;
  update(properties: P): void;
}

type ModelType<P, M> = new (properties: P, page: PickerPage, around: Around) => M;

/** The product and the list that a component stands in. */
export function useAround(): Around {
  const { productProvider: product, productsProvider: list } = use(ProvidersContext);
  return {
    product: product instanceof Product ? product : undefined,
    list: list instanceof ProductList ? list : undefined,
  };
}

/** A picker with another name is another picker, although it stands in the same place. */
export function nameOf({ identifier = '', replacementKey = '' }: Properties): string {
  return `${replacementKey} ${identifier}`;
}

/**
 * The model of a component. It outlives what is drawn of it: when a long list is arranged anew, or an answer moves a
 * product to another row while its change is on its way, what the shopper has chosen comes along.
 */
export function useModel<P extends Properties, M extends Model<P>>(type: ModelType<P, M>, own: P, self: Self): M {
  const { document = own.parameters } = self;
  const properties = useMemo(() => ({ ...own, parameters: document }), [own, document]);
  const page = useNodeScope();
  const { product, list } = useAround();
  const [model, setModel] = useState(() => new type(properties, page, { product, list }));
  const latest = useRef(properties);
  useLayoutEffect(() => {
    const earlier = takeLeft(page.reports, type, latest.current);
    if (earlier && earlier !== model) return setModel(earlier);
    const end = model.attach({ product, list });
    return () => {
      end();
      leave(page.reports, { model, properties: latest.current });
    };
  }, [page.reports, type, model, product, list]);
  useLayoutEffect(() => {
    latest.current = properties;
    model.update(properties);
  }, [model, properties]);
  return model;
}

/** A model whose component has gone from the page. */
interface Left {
  readonly model: { readonly isAhead: boolean };
  readonly properties: Properties;
}

const left = new WeakMap<Reports, Set<Left>>();

function leave(page: Reports, model: Left): void {
  const models = left.get(page) ?? new Set();
  left.set(page, models.add(model));
}

function takeLeft<P, M>(page: Reports, type: ModelType<P, M>, { parameters, ...names }: Properties): M | undefined {
  for (const found of left.get(page) ?? []) {
    const { model, properties } = found;
    const isSame = properties.parameters === parameters || (Boolean(names.identifier) && model.isAhead);
    if (!(model instanceof type) || !isSame || nameOf(properties) !== nameOf({ parameters, ...names })) continue;
    left.get(page)?.delete(found);
    return model;
  }
  return undefined;
}
