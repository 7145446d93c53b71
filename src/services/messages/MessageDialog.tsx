import type { ReactNode } from 'react';
import { Dialog, type DialogProps } from '../../components/overlays/Dialog';
import { cssClass } from '../../design/cssClass';
import { Panel } from '../../engine/overlays/Panel';

/** A question that only its own buttons answer. */
export function MessageDialog(props: DialogProps): ReactNode {
  return (
    <Panel modal className={cssClass({ width: '100%' })} label={props.title || props.description}>
      <Dialog {...props} showClose={false} enableBack={false} />
    </Panel>
  );
}
