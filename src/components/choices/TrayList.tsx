import type { ReactElement, ReactNode } from 'react';
import { useDrawnCount } from '../../engine/nodes/useDrawnCount';

/** The options in a tray. A long list is drawn bit by bit while the shopper scrolls. */
export function TrayList({ children }: { readonly children: readonly ReactElement[] }): ReactNode {
  const { count, end } = useDrawnCount(children);
  return (
    <>
      {children.slice(0, count)}
      {count < children.length && <template ref={end} />}
    </>
  );
}
