import type { ReactNode, ComponentType as ReactType } from 'react';
import type { JsonMap, Report } from '../../records/codecs';
import { copyWith, type Fields, type RecordOf, type RecordType } from '../../records/record';
import { createSharedLoaderWithBackgroundRetries, type LoadingCode } from './createSharedLoaderWithBackgroundRetries';
import type { header, NodeDefinition } from './node';
import { type OlderForm, readWithOlderForm } from './readWithOlderForm';
import { replaceEachTemplateWithFilledCopies, type StoredTemplate } from './templates';

/** The fields that all component definitions have in common. */
export type AnyDefinition = RecordOf<RecordType<typeof header>>;

/**
 * A replacement for the component type that the document gives for a node. The node is drawn with this type and these
 * parameters instead.
 */
export interface OtherComponent {
  readonly type: string;
  readonly parameters: JsonMap;
}

/** A component type that page documents can use, and how its properties are read. */
export interface ComponentType {
  readonly definition: RecordType<Fields>;
  /** How to read the property names of older documents. */
  readonly older?: OlderForm;
  /** If "no", parameters such as `paddingTop` don't add any padding around the component. */
  readonly padding?: 'no';
  /**
   * If another component type should draw the node, returns that type and its parameters. For example, a round button
   * is drawn as an icon button.
   */
  readonly chooseOtherComponent?: (parameters: JsonMap, report: Report) => OtherComponent | undefined;
  /**
   * Whether the component reads its properties from the whole node. By default, it reads them only from the node's
   * `parameters`.
   */
  readonly readsWholeNode?: boolean;
}

export interface ViewProps {
  readonly record: AnyDefinition;
  readonly wrapped?: ReactNode;
  /** The node from the page document. Undefined for a component that another component has created in code. */
  readonly node?: NodeDefinition | undefined;
}

export interface DrawnComponent extends ComponentType {
  /** The view for components whose properties contain neither bindings nor actions. */
  readonly StillView: ReactType<ViewProps>;
  /**
   * The view for components whose properties contain bindings or actions. It renders again whenever a bound value of
   * the page's state changes.
   */
  readonly LiveView: ReactType<ViewProps>;
}

type ComponentsByType<C> = Readonly<Record<string, C>>;

/**
 * All component types by their names in page documents. The code of some types is loaded when a page first needs it.
 */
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

  /**
   * Registers component types whose code is loaded on demand. Set `areInputs` if shoppers enter or choose something in
   * these components.
   */
  addLazy(types: readonly string[], load: () => Promise<ComponentsByType<C>>, areInputs = false): this {
    const startLoading = createSharedLoaderWithBackgroundRetries(() =>
      load().then((components) => void this.add(components)),
    );
    for (const type of types) this.loaders.set(type, startLoading);
    if (areInputs) for (const type of types) this.inputTypes.add(type);
    return this;
  }

  get types(): readonly string[] {
    return [...this.loaded.keys(), ...this.loaders.keys()];
  }

  has(type: string): boolean {
    return this.loaded.has(type) || this.loaders.has(type);
  }

  /**
   * Whether shoppers enter or choose something in components of this type. The answer is known before the type's code
   * is loaded.
   */
  isInputType(type: string): boolean {
    return this.inputTypes.has(type);
  }

  findLoaded(type: string): C | undefined {
    return this.loaded.get(type);
  }

  /**
   * Starts loading the code for a component type. Returns undefined if that code is already loaded or the type is
   * unknown.
   */
  loadIfNotLoaded(type: string): LoadingCode | undefined {
    return this.loaders.get(type)?.();
  }
}

export interface ComponentWithRecord<C> {
  readonly component: C;
  readonly record: AnyDefinition;
  /** The parameters that describe a padding around the component. */
  readonly padding: JsonMap | undefined;
}

const paddingKeys = ['padding', 'paddingRight', 'paddingLeft', 'paddingTop', 'paddingBottom'];

/**
 * Finds the component for a node and reads the node's properties. Invalid properties are reported and count as missing.
 * Throws if the type is unknown or a required property is missing.
 */
export function chooseComponentAndReadNode<C extends ComponentType>(
  registry: ComponentRegistry<C>,
  node: NodeDefinition,
  templates: readonly StoredTemplate[],
  report: Report,
  /** The component to use, regardless of the node's `type`. */
  forcedComponent?: C,
): ComponentWithRecord<C> {
  const type = node.type ?? '';
  const component = forcedComponent ?? registry.findLoaded(type);
  if (!component) throw new Error(`There is no component of the type "${type}".`);
  const parameters = node.enableTemplates
    ? replaceEachTemplateWithFilledCopies(templates, node.parameters)
    : node.parameters;
  const replacement = component.chooseOtherComponent?.(parameters, report);
  if (replacement) {
    // The templates in the parameters have already been replaced, so switch off `enableTemplates`.
    const replacedNode = copyWith(node, { ...replacement, enableTemplates: false });
    return chooseComponentAndReadNode(registry, replacedNode, templates, report);
  }

  const source = component.readsWholeNode ? { ...node, parameters } : parameters;
  const ownFields = { type: node.type, key: node.key, scrollKey: node.scrollKey };
  return {
    component,
    record: copyWith(readRecord(component, source, report), ownFields),
    padding: component.padding === 'no' ? undefined : pickPadding(parameters),
  };
}

function readRecord({ definition, older }: ComponentType, source: JsonMap, report: Report): AnyDefinition {
  const record = older ? readWithOlderForm(definition, older, source, report) : definition.read(source, report);
  return record as AnyDefinition;
}

/**
 * Returns only the parameters that define the padding. The node's other parameters must not reach the padding
 * component, because it may have a property with the same name and a different meaning.
 */
function pickPadding(parameters: JsonMap): JsonMap | undefined {
  if (!paddingKeys.some((key) => Object.hasOwn(parameters, key))) return undefined;
  return Object.fromEntries(['context', ...paddingKeys].map((key) => [key, parameters[key]]));
}
