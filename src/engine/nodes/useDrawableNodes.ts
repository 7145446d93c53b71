import { useEffect, useMemo } from 'react';
import { useNodeScope } from './component';
import { findComponentAndReadNode } from './componentRegistry';
import { isInvalidNodePlaceholder, type NodeDefinition } from './node';
import { type NodeScope, reportFaultOnce } from './nodeScope';

/** The node that shows in the place of another one; undefined while only the page's state knows it. */
type FindContent = (node: NodeDefinition, scope: NodeScope) => NodeDefinition | undefined;

/**
 * Those of the nodes that can be drawn. The others are reported. For slides, pages and sheets: an empty one would puzzle
 * whoever turns to it or opens it.
 */
export function useDrawableNodes(
  nodes: readonly NodeDefinition[],
  findContent?: FindContent,
): readonly NodeDefinition[] {
  const scope = useNodeScope();
  const checked = useMemo(
    () =>
      nodes
        .filter((node) => !isInvalidNodePlaceholder(node))
        .map((node) => ({ node, error: findFault(node, scope, findContent) })),
    [nodes, scope, findContent],
  );
  useEffect(() => {
    for (const { node, error } of checked) if (error) reportFaultOnce(scope, node, error);
  }, [checked, scope]);
  return useMemo(() => checked.flatMap(({ node, error }) => (error ? [] : [node])), [checked]);
}

function findFault(node: NodeDefinition, scope: NodeScope, contentOf: FindContent = (itself) => itself): unknown {
  const { components, templates } = scope;
  try {
    const content = contentOf(node, scope);
    const canTell = content && !content.template && !components.load(content.type ?? '');
    // What else is wrong is told when it is drawn.
    if (canTell) findComponentAndReadNode(components, content, templates, () => {});
    return undefined;
  } catch (error) {
    return error;
  }
}
