import { useEffect, useMemo } from 'react';
import { useNodeScope } from './component';
import { findComponentAndReadNode } from './componentRegistry';
import { isInvalidNodePlaceholder, type NodeDefinition } from './node';
import { type NodeScope, reportFaultOnce } from './nodeScope';

/**
 * Finds the node that is shown in place of another one, such as the content of a slide. Undefined if it will only be
 * known from the page's state.
 */
type FindContent = (node: NodeDefinition, scope: NodeScope) => NodeDefinition | undefined;

/**
 * Returns the nodes that can be drawn, and reports the others. For slides, tabs and trays, where an invalid node would
 * leave an empty screen.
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
    // Only errors that prevent drawing count here. All other errors are reported when the node is drawn.
    if (canTell) findComponentAndReadNode(components, content, templates, () => {});
    return undefined;
  } catch (error) {
    return error;
  }
}
