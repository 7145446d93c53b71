import type { ReactNode } from 'react';
import type { NodeDefinition } from '../../engine/nodes/node';
import type { IdentifiableComponent } from '../../engine/nodes/useRememberedValue';
import type { Overlay } from '../../engine/overlays/layer';
import { useOverlay } from '../../engine/overlays/useOverlay';
import { TrayPanel, type TrayPanelProps } from './TrayPanel';

type Options = Omit<TrayPanelProps, 'children'> &
  Pick<Overlay, 'onOpen' | 'onClose'> & {
    /** The nodes that the tray will show. The tray opens when the code of these nodes has loaded. */
    readonly nodes?: readonly (NodeDefinition | undefined)[];
  };

/**
 * Lets a component show a part of itself in a tray. `open` opens the tray, and `draw` draws its content:
 *
 *     const tray = useTray(self, { trayType: 'fixedHeader', header: <Title /> });
 *     return <><UnstyledButton onPress={tray.open} />{tray.draw(<Choices />)}</>;
 *
 * Components inside the tray close it with `useNodeScope().layer.close()`.
 */
export function useTray(self: IdentifiableComponent, { nodes, onOpen, onClose, ...tray }: Options) {
  const overlay = useOverlay(self, onClose);
  return {
    layer: overlay.layer,
    open: () => overlay.open({ modal: tray.modal ?? true, onOpen }, nodes),
    draw: (content: ReactNode) => overlay.draw(<TrayPanel {...tray}>{content}</TrayPanel>),
  };
}
