/*
 * Puts a `Dialog` into a modal panel, setting the close options after the props so that callers
 * can't override them.
 */
import type { ReactNode } from 'react';
import { Dialog, type DialogProps } from '../../components/overlays/Dialog';
import { cssClass } from '../../design/cssClass';
import { OverlayPanel } from '../../engine/overlays/OverlayPanel';

/** A dialog with a message. Only its buttons close it. */
export function MessageDialog(props: DialogProps): ReactNode {
  // An empty title also gives way to the description.
  return (
    <OverlayPanel modal className={cssClass({ width: '100%' })} label={props.title || props.description}>
      <Dialog {...props} showClose={false} enableBack={false} />
    </OverlayPanel>
  );
}
