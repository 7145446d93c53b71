import { useEffect, useMemo } from 'react';
import { useNodeScope } from './component';
import { isEmpty, type NodeDefinition } from './node';
import { buildNode } from './registry';
import { type NodeScope, reportFault } from './scope';

/** The node that shows in the place of another one; undefined while only the page's state knows it. */
type ContentOf = (node: NodeDefinition, scope: NodeScope) => NodeDefinition | undefined;

/**
 * Those of the nodes that can be drawn. The others are reported. For slides, pages and sheets: an empty one would puzzle
 * whoever turns to it or opens it.
 */
export function useShowable(nodes: readonly NodeDefinition[], contentOf?: ContentOf): readonly NodeDefinition[] {
  const scope = useNodeScope();
  const checked = useMemo(
    () => nodes.filter((node) => !isEmpty(node)).map((node) => ({ node, error: faultOf(node, scope, contentOf) })),
    [nodes, scope, contentOf],
  );
  useEffect(() => {
    for (const { node, error } of checked) if (error) reportFault(scope, node, error);
  }, [checked, scope]);
  return useMemo(() => checked.flatMap(({ node, error }) => (error ? [] : [node])), [checked]);
}

function faultOf(node: NodeDefinition, scope: NodeScope, contentOf: ContentOf = (itself) => itself): unknown {
  const { components, templates } = scope;
  try {
    const content = contentOf(node, scope);
    const canTell = content && !content.template && !components.load(content.type ?? '');
    // What else is wrong is told when it is drawn.
    if (canTell) buildNode(components, content, templates, () => {});
    return undefined;
  } catch (error) {
    return error;
  }
}
