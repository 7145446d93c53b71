import type { ReactNode, ComponentType as ReactType } from 'react';
import type { JsonMap, Report } from '../../records/codecs';
import { copyWith, type Fields, type RecordOf, type RecordType } from '../../records/record';
import { type ComingPart, latePart } from './latePart';
import { type Older, readMerged } from './merge';
import type { header, NodeDefinition } from './node';
import { expandInner, type StoredTemplate } from './templates';

/** What every component's record has, whatever its own fields are. */
export type AnyDefinition = RecordOf<RecordType<typeof header>>;

/** All that the engine knows of a type name of page documents. */
export interface ComponentType {
  readonly definition: RecordType<Fields>;
  /** The property form of older documents. */
  readonly older?: Older;
  /** Padding keys among the parameters put a padding around the component, unless this says no. */
  readonly padding?: 'no';
  /** Another type that draws nodes with these parameters. */
  readonly handOver?: (parameters: JsonMap, report: Report) => { type: string; parameters: JsonMap } | undefined;
  /** The record is read from the whole node, not from its parameters. */
  readonly wholeNode?: boolean;
}

export interface ViewProps {
  readonly record: AnyDefinition;
  readonly wrapped?: ReactNode;
  /** None when no document has written it: a padding that another component asks for, say. */
  readonly node?: NodeDefinition | undefined;
}

export interface DrawnComponent extends ComponentType {
  /** Draws a record that is complete as it was read. */
  readonly StillView: ReactType<ViewProps>;
  /** Draws a record with bindings or actions, and follows the state. */
  readonly LiveView: ReactType<ViewProps>;
}

type Family<C> = Readonly<Record<string, C>>;

/** All component types by their names in page documents. Some families are loaded when a page first needs them. */
export class ComponentRegistry<C extends ComponentType> {
  private readonly ready = new Map<string, C>();
  private readonly later = new Map<string, () => ComingPart>();
  private readonly filledIn = new Set<string>();

  add(family: Family<C>): this {
    for (const [type, component] of Object.entries(family)) {
      this.ready.set(type, component);
      this.later.delete(type);
    }
    return this;
  }

  /** `areFilledIn` says that shoppers fill in or set something in components of these types. */
  addLater(types: readonly string[], load: () => Promise<Family<C>>, areFilledIn = false): this {
    const part = latePart(() => load().then((family) => void this.add(family)));
    for (const type of types) this.later.set(type, part);
    if (areFilledIn) for (const type of types) this.filledIn.add(type);
    return this;
  }

  get types(): readonly string[] {
    return [...this.ready.keys(), ...this.later.keys()];
  }

  has(type: string): boolean {
    return this.ready.has(type) || this.later.has(type);
  }

  /** It is known before the type's code is there. */
  isFilledIn(type: string): boolean {
    return this.filledIn.has(type);
  }

  find(type: string): C | undefined {
    return this.ready.get(type);
  }

  /** Loads the type's family; undefined when there is nothing to wait for. */
  coming(type: string): ComingPart | undefined {
    return this.later.get(type)?.();
  }

  /** The same for those who only wait for it. */
  load(type: string): Promise<void> | undefined {
    return this.coming(type)?.there;
  }
}

export interface Built<C> {
  readonly component: C;
  readonly record: AnyDefinition;
  /** Those of the parameters that ask for a padding around the component. */
  readonly padding: JsonMap | undefined;
}

const paddingKeys = ['padding', 'paddingRight', 'paddingLeft', 'paddingTop', 'paddingBottom'];

/**
 * The build step: from a node to its component and the record that it is drawn from. What is wrong with it is reported and
 * counts as not given; it throws only where the component makes no sense without that.
 */
export function buildNode<C extends ComponentType>(
  registry: ComponentRegistry<C>,
  node: NodeDefinition,
  templates: readonly StoredTemplate[],
  report: Report,
  /** Reads the node whatever type it names. */
  as?: C,
): Built<C> {
  const type = node.type ?? '';
  const component = as ?? registry.find(type);
  if (!component) throw new Error(`There is no component of the type "${type}".`);
  const parameters = node.enableTemplates ? expandInner(templates, node.parameters) : node.parameters;
  const other = component.handOver?.(parameters, report);
  if (other) return buildNode(registry, copyWith(node, { ...other, enableTemplates: false }), templates, report);

  const source = component.wholeNode ? { ...node, parameters } : parameters;
  const record = component.older
    ? readMerged(component.definition, component.older, source, report)
    : component.definition.read(source, report);
  return {
    component,
    record: copyWith(record as AnyDefinition, {
      type: node.type,
      key: node.key,
      scrollKey: node.scrollKey,
    }),
    padding: component.padding === 'no' ? undefined : paddingIn(parameters),
  };
}

/** What else the parameters hold is none of the padding's business, and must not make it fail. */
function paddingIn(parameters: JsonMap): JsonMap | undefined {
  if (!paddingKeys.some((key) => Object.hasOwn(parameters, key))) return undefined;
  return Object.fromEntries(['context', ...paddingKeys].map((key) => [key, parameters[key]]));
}
