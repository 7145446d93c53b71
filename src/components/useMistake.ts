import { useEffect } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';

/** Reports once what is wrong in a document where the component is drawn all the same, as far as it can be. */
export function useMistake(type: string, self: Self, message: string | undefined): void {
  const scope = useNodeScope();
  const key = self.root['data-testid'];
  useEffect(() => {
    if (message !== undefined) scope.report({ type, key, error: new Error(message) });
  }, [scope, type, key, message]);
}
