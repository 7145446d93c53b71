import { isMap, type JsonMap } from '../../records/kinds';
import { equal } from '../../records/values';
import { NodeDefinition, type TemplateDefinition, type TemplateIdentity } from './node';

/** A node that documents name instead of spelling it out. */
export interface StoredTemplate {
  readonly identity: TemplateIdentity;
  readonly node: NodeDefinition;
}

type Conditions = Readonly<Record<string, string>>;

/** The nodes that a template stands for, as documents: one for each of its sets of parameters. */
export function expandTemplate(stored: readonly StoredTemplate[], template: TemplateDefinition): JsonMap[] {
  const found = stored.find(({ identity }) => equal(identity, template.identity));
  return template.parameters.map((variables, index) =>
    found ? fill(found.node, variables, template.conditions?.[index] ?? {}) : {},
  );
}

/** The parameters of a node with "enableTemplates", in which inner templates are replaced by what they stand for. */
export function expandInner(stored: readonly StoredTemplate[], parameters: JsonMap): JsonMap {
  const own = expansions(stored, parameters);
  if (own) return own[0] ?? {};
  return mapValues(parameters, (value) => {
    if (isMap(value)) return expandInner(stored, value);
    if (Array.isArray(value)) return value.flatMap((item) => expansions(stored, item) ?? [item]);
    return value;
  });
}

function expansions(stored: readonly StoredTemplate[], value: unknown): JsonMap[] | undefined {
  if (!isMap(value) || !isMap(value.template)) return undefined;
  const { template } = NodeDefinition.read(value);
  return template && expandTemplate(stored, template);
}

function fill(node: NodeDefinition, variables: JsonMap, conditions: Conditions): JsonMap {
  return { ...(NodeDefinition.write(node) as JsonMap), parameters: fillMap(node.parameters, variables, conditions) };
}

function fillMap(map: JsonMap, variables: JsonMap, conditions: Conditions): JsonMap {
  const chosen = variant(map, conditions);
  const variants = chosen === map ? map : isMap(chosen) ? chosen : {};
  return mapValues(variants, (value) => fillValue(value, variables, conditions));
}

function fillValue(value: unknown, variables: JsonMap, conditions: Conditions): unknown {
  const chosen = isMap(value) ? variant(value, conditions) : value;
  const filled = isMap(chosen) ? variable(chosen, variables) : chosen;
  if (isMap(filled)) return fillMap(filled, variables, conditions);
  if (!Array.isArray(filled) || !filled.every(isMap)) return filled;
  return filled.map((item) => fillMap(item, variables, conditions));
}

/** A map with "templateVariableName" stands for that variable; one that is bound stays so and starts with it. */
function variable(map: JsonMap, variables: JsonMap): unknown {
  const { templateVariableName: name, ...rest } = map;
  if (typeof name !== 'string') return map;
  const value = (Object.hasOwn(variables, name) ? variables[name] : undefined) ?? rest.value;
  return Object.hasOwn(rest, 'reactivePath') ? { ...rest, value } : value;
}

/** A map with "templateConditionName" stands for the one of its values that the conditions choose. */
function variant(map: JsonMap, conditions: Conditions): unknown {
  const name = map.templateConditionName;
  if (typeof name !== 'string' || !Object.hasOwn(conditions, name)) return map;
  const choices = map.value;
  const choice = conditions[name] ?? '';
  return isMap(choices) && Object.hasOwn(choices, choice) ? choices[choice] : undefined;
}

function mapValues(map: JsonMap, change: (value: unknown) => unknown): JsonMap {
  return Object.fromEntries(Object.entries(map).map(([key, value]) => [key, change(value)]));
}
