import { isMap, type JsonMap } from '../records/codecs';
import { groupBy } from '../records/groupBy';

/**
 * The keys of content that is not visible together with the nodes around it, such as a tray, a tab or the back of a
 * card.
 */
const separatelyShownKeys = ['content', 'contents', 'front', 'back', 'openChild', 'drawer', 'endDrawer'];
/**
 * The keys to skip when collecting the nodes of a page. Most of them contain nodes that are not on the page, or not
 * yet. A "template" is skipped because the app gives each copy of a template its own names.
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

/** Returns an object and all objects in it, except those that are shown separately. */
function findObjectsShownTogether(value: unknown): readonly JsonMap[] {
  if (Array.isArray(value)) return value.flatMap(findObjectsShownTogether);
  if (!isMap(value)) return [];
  const innerKeys = Object.keys(value).filter(
    (key) => !keysWithoutNodes.includes(key) && !separatelyShownKeys.includes(key),
  );
  return [value, ...innerKeys.flatMap((key) => findObjectsShownTogether(value[key]))];
}

/** Returns a warning for each name that several form fields share, because only one of these fields is sent. */
export function describeDuplicateFormIds(nodes: readonly JsonMap[]): readonly string[] {
  return findDuplicateValuesWithNodeNames(nodes.filter(isSentWithOthers), 'formId').map(
    ([name, nodes]) => `${nodes} have the same "formId" "${name}". Only one of them is sent.`,
  );
}

/**
 * Finds values of a parameter that several nodes share. Returns each of these values with a description of the last two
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
 * Whether a form field is sent together with others, and therefore needs a name of its own. Options of the same
 * question share a name on purpose. Fields that send each change immediately, for example in the rows of a list, are
 * never sent with others.
 */
function isSentWithOthers({ type, parameters }: JsonMap): boolean {
  const { radios, ...properties } = parameters as JsonMap;
  const isOption = type === 'optionSelect' || (Array.isArray(radios) && radios.length === 1);
  return !isOption && !Object.values(properties).some((value) => isMap(value) && typeof value.url === 'string');
}

export function describeNode({ type, key }: JsonMap): string {
  return typeof key === 'string' ? `${type} "${key}"` : String(type);
}
