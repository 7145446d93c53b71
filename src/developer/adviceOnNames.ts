import { groupBy } from '../engine/nodes/findPreviousIndexes';
import { isMap, type JsonMap } from '../records/codecs';

/** A tray, a tab, a side of a card: what is in one of these is seen without what is around or beside it. */
const separatelyShownKeys = ['content', 'contents', 'front', 'back', 'openChild', 'drawer', 'endDrawer'];
/** What these hold is not on the page, or not yet. The copies of a template are told apart by themselves. */
const keysWithoutNodes = ['context', 'expression', 'partialUpdates', 'partialUpdatesFallback', 'template'];

/** The nodes of a page, as far as it spells them out: a list for each part of it that is seen at once. */
export function groupNodesShownTogether(page: JsonMap): readonly (readonly JsonMap[])[] {
  const parts: JsonMap[][] = [];
  const visit = (value: unknown, part: JsonMap[]) => {
    if (Array.isArray(value)) for (const item of value) visit(item, part);
    if (!isMap(value)) return;
    if (isMap(value.parameters) && value.url === undefined) part.push(value);
    for (const [key, inner] of Object.entries(value)) {
      if (keysWithoutNodes.includes(key)) continue;
      if (separatelyShownKeys.includes(key)) for (const item of [inner].flat()) visit(item, begin());
      else visit(inner, part);
    }
  };
  const begin = () => {
    const part: JsonMap[] = [];
    parts.push(part);
    return part;
  };
  visit(page, begin());
  return parts;
}

/** Of the fields of one name only one is sent. */
export function findDuplicateFormIds(nodes: readonly JsonMap[]): readonly string[] {
  return findNodesWithSameValue(nodes.filter(isSentWithOthers), 'formId').map(
    ([name, nodes]) => `${nodes} have the same "formId" "${name}". Only one of them is sent.`,
  );
}

/** The names that several nodes have, and the last two of these. */
export function findNodesWithSameValue(
  nodes: readonly JsonMap[],
  parameterName: string,
): readonly (readonly [string, string])[] {
  const named = nodes.flatMap((node) => {
    const given = (node.parameters as JsonMap)[parameterName];
    return ['string', 'number'].includes(typeof given) && given !== ''
      ? [[String(given), describeNode(node)] as const]
      : [];
  });
  return [...groupBy(named, ([given]) => given)].flatMap(([given, all]) => {
    const last = all.slice(-2).map(([, node]) => node);
    return last.length > 1 ? [[given, last.join(' and ')] as const] : [];
  });
}

/** Options share the name of their question, and so may rows that tell at once what is set in them. */
function isSentWithOthers({ type, parameters }: JsonMap): boolean {
  const { radios, ...properties } = parameters as JsonMap;
  const isOption = type === 'optionSelect' || (Array.isArray(radios) && radios.length === 1);
  return !isOption && !Object.values(properties).some((value) => isMap(value) && typeof value.url === 'string');
}

export function describeNode({ type, key }: JsonMap): string {
  return typeof key === 'string' ? `${type} "${key}"` : String(type);
}
