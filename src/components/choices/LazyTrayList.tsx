import type { ReactElement, ReactNode } from 'react';
import { useDrawnCount } from '../../engine/nodes/useDrawnCount';

/** The options in a tray. A long list is drawn bit by bit while the shopper scrolls. */
export function LazyTrayList({ children }: { readonly children: readonly ReactElement[] }): ReactNode {
  const { drawnCount, endRef } = useDrawnCount(children);
  return (
    <>
      {children.slice(0, drawnCount)}
      {drawnCount < children.length && <template ref={endRef} />}
    </>
  );
}
