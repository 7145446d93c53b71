/*
 * Reads the parameters of child nodes as records of one type while rendering, and reports the
 * unreadable ones in an effect afterwards, so that one bad child doesn't stop its siblings.
 */
import { useEffect, useMemo } from 'react';
import { useNodeScope } from '../../engine/nodes/component';
import type { NodeDefinition } from '../../engine/nodes/node';
import { reportFault } from '../../engine/nodes/Stateful';
import type { Fields, Of, RecordType } from '../../records/record';

/** What the parameters of a component's children say. One that can't be read is reported, and the others stay. */
export function useItems<F extends Fields>(
  type: RecordType<F>,
  children: readonly NodeDefinition[],
): readonly (Of<RecordType<F>> | undefined)[] {
  const scope = useNodeScope();
  const read = useMemo(() => children.map((node) => readItem(type, node)), [type, children]);
  useEffect(() => {
    for (const { node, error } of read) if (error) reportFault(scope, node, error);
  }, [read, scope]);
  // A child that couldn't be read has no `item`, so undefined takes its place and the positions
  // still match those in `children`.
  return read.map(({ item }) => item);
}

function readItem<F extends Fields>(type: RecordType<F>, node: NodeDefinition) {
  try {
    return { node, item: type.read(node.parameters) as Of<RecordType<F>> };
  } catch (error) {
    return { node, error };
  }
}
