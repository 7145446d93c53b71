import { useCallback, useEffect } from 'react';
import { type Self, useNodeScope } from '../engine/nodes/component';
import { reportFaultOnce } from '../engine/nodes/nodeScope';
import type { Report } from '../records/codecs';

/**
 * Returns a function that reports an error in the document, with the type and key of the component. The same error is
 * reported only once.
 */
export function useDocumentErrorReporter({ node }: Self): Report {
  const scope = useNodeScope();
  return useCallback((error) => node && reportFaultOnce(scope, node, error), [scope, node]);
}

/**
 * Reports a mistake in the document that doesn't prevent the component from being drawn, such as a number that makes no
 * sense. Without a message, nothing is reported.
 */
export function useReportDocumentError(self: Self, message: string | undefined): void {
  const report = useDocumentErrorReporter(self);
  useEffect(() => {
    if (message !== undefined) report(new Error(message));
  }, [report, message]);
}
