import { use, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { ProvidersContext } from '../text/providedValues';
import type { Around, PickerPage } from './picker';
import { Product } from './product';
import { ProductList } from './productList';

interface Properties {
  /** The node's parameters as they came. The same map says nothing new. */
  readonly parameters: JsonMap;
  readonly identifier?: string | undefined;
  readonly replacementKey?: string | undefined;
}

/** What a component holds and does, without its looks. */
interface Model<P> {
  /** It is on screen; the result ends that. */
  attach(around: Around): () => void;
  update(properties: P): void;
  /** It holds more than its document says. */
  readonly isTouched: boolean;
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
    const left = page.memory.keep('pickers', () => new Set<Left>());
    const earlier = takeFrom(left, type, latest.current);
    if (earlier && earlier !== model) return setModel(earlier);
    const end = model.attach({ product, list });
    return () => {
      end();
      if (model.isTouched) left.add({ type, model, properties: latest.current });
    };
  }, [page.memory, type, model, product, list]);
  useLayoutEffect(() => {
    latest.current = properties;
    model.update(properties);
  }, [model, properties]);
  return model;
}

/** A model whose component has gone from the page. Only those stay that a new one would know less than. */
interface Left {
  readonly type: unknown;
  readonly model: unknown;
  readonly properties: Properties;
}

function takeFrom<P, M>(all: Set<Left>, type: ModelType<P, M>, now: Properties): M | undefined {
  for (const left of all) {
    const isSame = now.identifier || equal(left.properties.parameters, now.parameters);
    if (left.type !== type || !isSame || nameOf(left.properties) !== nameOf(now)) continue;
    all.delete(left);
    return left.model as M;
  }
  return undefined;
}
