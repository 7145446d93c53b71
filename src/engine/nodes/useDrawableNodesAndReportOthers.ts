import { useEffect, useMemo } from 'react';
import { useNodeScope } from './component';
import { findComponentAndReadNode } from './componentRegistry';
import { isInvalidNodePlaceholder, type NodeDefinition } from './node';
import { type NodeScope, reportFaultOnce } from './nodeScope';

/**
 * Finds the node that is shown in place of another one, such as the content of a slide. Returns undefined if that
 * depends on the page's state and isn't known yet.
 */
type FindContent = (node: NodeDefinition, scope: NodeScope) => NodeDefinition | undefined;

/**
 * Returns the nodes that can be drawn, and reports the others. For slides, tabs and trays, where an invalid node would
 * leave an empty screen.
 */
export function useDrawableNodesAndReportOthers(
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

/**
 * Returns the error that would prevent the node from being drawn. Undefined if there is none, or if it isn't known yet.
 */
function findFault(node: NodeDefinition, scope: NodeScope, findContent?: FindContent): unknown {
  const { components, templates } = scope;
  try {
    const content = findContent ? findContent(node, scope) : node;
    if (!content || content.template) return undefined;
    const isCodeLoading = components.load(content.type ?? '') !== undefined;
    if (isCodeLoading) return undefined;
    // Errors that don't prevent drawing are ignored here, as they are reported when the node is drawn.
    const ignoreError = () => {};
    findComponentAndReadNode(components, content, templates, ignoreError);
    return undefined;
  } catch (error) {
    return error;
  }
}
