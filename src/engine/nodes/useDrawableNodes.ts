import { useEffect, useMemo } from 'react';
import { useNodeScope } from './component';
import { chooseComponentAndReadNode } from './componentRegistry';
import { isInvalidNodePlaceholder, type NodeDefinition } from './node';
import { type NodeScope, reportFaultOnce } from './nodeScope';

/**
 * Returns the node that a given node draws as its content, for example the content of a slide. Returns undefined if the
 * content depends on an entry of the page's state that isn't known yet.
 */
type FindContent = (node: NodeDefinition, scope: NodeScope) => NodeDefinition | undefined;

/**
 * Returns the nodes that can be drawn, and reports the others. Used for slides, tabs and trays, where an invalid node
 * would leave an empty screen.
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
        .map((node) => ({ node, error: findDrawingError(node, scope, findContent) })),
    [nodes, scope, findContent],
  );
  useEffect(() => {
    for (const { node, error } of checked) if (error) reportFaultOnce(scope, node, error);
  }, [checked, scope]);
  return useMemo(() => checked.flatMap(({ node, error }) => (error ? [] : [node])), [checked]);
}

/** Returns the node if it can be drawn. Otherwise, reports why and returns undefined. */
export function useDrawableNodeOrReportError(node: NodeDefinition | undefined): NodeDefinition | undefined {
  const [drawableNode] = useDrawableNodesAndReportOthers(useMemo(() => (node ? [node] : []), [node]));
  return drawableNode;
}

/**
 * Reads the node's properties in the same way as drawing does, and returns the error that would prevent the node from
 * being drawn. Returns undefined if there is no error, or if the component's code hasn't loaded yet.
 */
function findDrawingError(node: NodeDefinition, scope: NodeScope, findContent?: FindContent): unknown {
  const { components, templates } = scope;
  try {
    const content = findContent ? findContent(node, scope) : node;
    if (!content) return undefined;
    // A template creates several nodes. Some of them may be drawable, so keep the template.
    if (content.template) return undefined;
    // While the component's code is loading, its properties can't be read, so keep the node.
    const type = content.type ?? '';
    if (components.has(type) && !components.findLoaded(type)) return undefined;
    // Ignore invalid properties that aren't required. They don't prevent the drawing, and are reported when the node is
    // drawn.
    const ignoreInvalidProperty = () => {};
    chooseComponentAndReadNode(components, content, templates, ignoreInvalidProperty);
    return undefined;
  } catch (error) {
    return error;
  }
}
