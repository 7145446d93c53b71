import type { ReactNode, ComponentType as ReactType } from 'react';
import type { JsonMap, Report } from '../../records/codecs';
import { copyWith, type Fields, type RecordOf, type RecordType } from '../../records/record';
import { createSharedLoader, type LoadingCode } from './createSharedLoader';
import type { header, NodeDefinition } from './node';
import { type OlderForm, readWithOlderForm } from './readWithOlderForm';
import { expandInnerTemplates, type StoredTemplate } from './templates';

/** What every component's record has, whatever its own fields are. */
export type AnyDefinition = RecordOf<RecordType<typeof header>>;

/** All that the engine knows of a type name of page documents. */
export interface ComponentType {
  readonly definition: RecordType<Fields>;
  /** The property form of older documents. */
  readonly older?: OlderForm;
  /** Padding keys among the parameters put a padding around the component, unless this says no. */
  readonly padding?: 'no';
  /** Another type that draws nodes with these parameters. */
  readonly chooseOtherComponent?: (
    parameters: JsonMap,
    report: Report,
  ) => { type: string; parameters: JsonMap } | undefined;
  /** The record is read from the whole node, not from its parameters. */
  readonly readsWholeNode?: boolean;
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

type ComponentsByType<C> = Readonly<Record<string, C>>;

/** All component types by their names in page documents. Some families are loaded when a page first needs them. */
export class ComponentRegistry<C extends ComponentType> {
  private readonly loaded = new Map<string, C>();
  private readonly loaders = new Map<string, () => LoadingCode>();
  private readonly inputTypes = new Set<string>();

  add(components: ComponentsByType<C>): this {
    for (const [type, component] of Object.entries(components)) {
      this.loaded.set(type, component);
      this.loaders.delete(type);
    }
    return this;
  }

  /** `areInputs` says that shoppers fill in or set something in components of these types. */
  addLazy(types: readonly string[], load: () => Promise<ComponentsByType<C>>, areInputs = false): this {
    const part = createSharedLoader(() => load().then((family) => void this.add(family)));
    for (const type of types) this.loaders.set(type, part);
    if (areInputs) for (const type of types) this.inputTypes.add(type);
    return this;
  }

  get types(): readonly string[] {
    return [...this.loaded.keys(), ...this.loaders.keys()];
  }

  has(type: string): boolean {
    return this.loaded.has(type) || this.loaders.has(type);
  }

  /** It is known before the type's code is there. */
  isInputType(type: string): boolean {
    return this.inputTypes.has(type);
  }

  findLoaded(type: string): C | undefined {
    return this.loaded.get(type);
  }

  /** Loads the type's family; undefined when there is nothing to wait for. */
  startLoading(type: string): LoadingCode | undefined {
    return this.loaders.get(type)?.();
  }

  /** The same for those who only wait for it. */
  load(type: string): Promise<void> | undefined {
    return this.startLoading(type)?.loaded;
  }
}

export interface ComponentWithRecord<C> {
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
export function findComponentAndReadNode<C extends ComponentType>(
  registry: ComponentRegistry<C>,
  node: NodeDefinition,
  templates: readonly StoredTemplate[],
  report: Report,
  /** Reads the node whatever type it names. */
  forcedComponent?: C,
): ComponentWithRecord<C> {
  const type = node.type ?? '';
  const component = forcedComponent ?? registry.findLoaded(type);
  if (!component) throw new Error(`There is no component of the type "${type}".`);
  const parameters = node.enableTemplates ? expandInnerTemplates(templates, node.parameters) : node.parameters;
  const other = component.chooseOtherComponent?.(parameters, report);
  if (other)
    return findComponentAndReadNode(registry, copyWith(node, { ...other, enableTemplates: false }), templates, report);

  const source = component.readsWholeNode ? { ...node, parameters } : parameters;
  const record = component.older
    ? readWithOlderForm(component.definition, component.older, source, report)
    : component.definition.read(source, report);
  return {
    component,
    record: copyWith(record as AnyDefinition, {
      type: node.type,
      key: node.key,
      scrollKey: node.scrollKey,
    }),
    padding: component.padding === 'no' ? undefined : pickPadding(parameters),
  };
}

/** What else the parameters hold is none of the padding's business, and must not make it fail. */
function pickPadding(parameters: JsonMap): JsonMap | undefined {
  if (!paddingKeys.some((key) => Object.hasOwn(parameters, key))) return undefined;
  return Object.fromEntries(['context', ...paddingKeys].map((key) => [key, parameters[key]]));
}
