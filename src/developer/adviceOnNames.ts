import { isMap, type JsonMap } from '../records/codecs';
import { groupBy } from '../records/groupBy';

/**
 * The keys of content that is not visible together with the nodes around it, such as a tray, a tab or the back of a
 * card.
 */
const separatelyShownKeys = ['content', 'contents', 'front', 'back', 'openChild', 'drawer', 'endDrawer'];
/**
 * The keys to skip when collecting the nodes of a page. Most of them contain nodes that are not on the page, or not
 * yet. "template" is skipped because the app renames the nodes in each copy of a template, so the names in the template
 * itself never appear on the page.
 */
const keysWithoutNodes = ['context', 'expression', 'partialUpdates', 'partialUpdatesFallback', 'template'];

/**
 * Returns the nodes of a page, grouped by what is visible at the same time. The content of a tray, for example, is a
 * group.
 */
export function groupNodesShownTogether(content: unknown): readonly (readonly JsonMap[])[] {
  const objects = findObjectsShownTogether(content);
  const nodes = objects.filter(({ parameters, url }) => isMap(parameters) && url === undefined);
  const separateContents = objects.flatMap((object) => separatelyShownKeys.flatMap((key) => object[key] ?? []));
  return [nodes, ...separateContents.flatMap(groupNodesShownTogether)];
}

/** Returns all nodes of a page, including those that are not visible yet, such as the nodes of a tray. */
export function findNodesOnPage(page: JsonMap): readonly JsonMap[] {
  return groupNodesShownTogether(page).flat();
}

/**
 * Returns an object and all objects nested in it. Leaves out nested objects that appear elsewhere on the screen, not as
 * part of this object.
 */
function findObjectsShownTogether(value: unknown): readonly JsonMap[] {
  if (Array.isArray(value)) return value.flatMap(findObjectsShownTogether);
  if (!isMap(value)) return [];
  const innerKeys = Object.keys(value).filter(
    (key) => !keysWithoutNodes.includes(key) && !separatelyShownKeys.includes(key),
  );
  return [value, ...innerKeys.flatMap((key) => findObjectsShownTogether(value[key]))];
}

/** Returns a warning for each name that several form fields share, because only one of these fields is sent. */
export function describeFieldsWithSameFormId(nodes: readonly JsonMap[]): readonly string[] {
  return findDuplicateValuesWithNodeNames(nodes.filter(isSentWithOthers), 'formId').map(
    ([name, nodes]) => `${nodes} have the same "formId" "${name}". Only one of them is sent.`,
  );
}

/**
 * Finds parameter values that occur in more than one node. Returns each such value with a description of the last two
 * nodes that have it.
 */
export function findDuplicateValuesWithNodeNames(
  nodes: readonly JsonMap[],
  parameterName: string,
): readonly (readonly [string, string])[] {
  const namedNodes = nodes.flatMap((node) => {
    const value = (node.parameters as JsonMap)[parameterName];
    const isName = (typeof value === 'string' && value !== '') || typeof value === 'number';
    return isName ? [{ value: String(value), name: describeNode(node) }] : [];
  });
  return [...groupBy(namedNodes, ({ value }) => value)].flatMap(([value, sameNodes]) => {
    const lastNames = sameNodes.slice(-2).map(({ name }) => name);
    return lastNames.length > 1 ? [[value, lastNames.join(' and ')] as const] : [];
  });
}

/**
 * Whether a form field needs a name of its own, because it is sent together with other fields. Returns false for the
 * options of a question, which share one name on purpose, and for fields that send each change immediately, such as
 * those in the rows of a list.
 */
function isSentWithOthers({ type, parameters }: JsonMap): boolean {
  const { radios, ...properties } = parameters as JsonMap;
  const isOption = type === 'optionSelect' || (Array.isArray(radios) && radios.length === 1);
  return !isOption && !Object.values(properties).some((value) => isMap(value) && typeof value.url === 'string');
}

export function describeNode({ type, key }: JsonMap): string {
  return typeof key === 'string' ? `${type} "${key}"` : String(type);
}
