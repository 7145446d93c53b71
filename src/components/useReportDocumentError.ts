import { useCallback, useEffect } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';
import { reportFaultOnce } from '../engine/nodes/nodeScope';
import type { Report } from '../records/codecs';

/** Tells once, by the component's type and key, what is wrong in a document. */
export function useDocumentErrorReporter({ node }: Self): Report {
  const scope = useNodeScope();
  return useCallback((error) => node && reportFaultOnce(scope, node, error), [scope, node]);
}

/** The same for what makes no sense where the component is drawn all the same, as far as it can be. */
export function useReportDocumentError(self: Self, message: string | undefined): void {
  const report = useDocumentErrorReporter(self);
  useEffect(() => {
    if (message !== undefined) report(new Error(message));
  }, [report, message]);
}
