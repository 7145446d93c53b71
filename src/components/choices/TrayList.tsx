import type { ReactElement, ReactNode } from 'react';
import { useIncrementalList } from '../../engine/nodes/useIncrementalList';

/** All that can be chosen in a tray. Of thousands only those are drawn that the shopper comes near. */
export function TrayList({ children }: { readonly children: readonly ReactElement[] }): ReactNode {
  const { count, end } = useIncrementalList(children);
  return (
    <>
      {children.slice(0, count)}
      {count < children.length && <template ref={end} />}
    </>
  );
}
