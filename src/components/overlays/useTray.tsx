import type { ReactNode } from 'react';
import type { NodeDefinition } from '../../engine/nodes/node';
import type { IdentifiableComponent } from '../../engine/nodes/useRememberedValue';
import type { Overlay } from '../../engine/overlays/layer';
import { useOverlay } from '../../engine/overlays/useOverlay';
import { TrayPanel, type TrayPanelProps } from './TrayPanel';

type Options = Omit<TrayPanelProps, 'children'> &
  Pick<Overlay, 'onOpen' | 'onClose'> & {
    /** What of a document is in it. It opens with the code for that. */
    readonly nodes?: readonly (NodeDefinition | undefined)[];
  };

/**
 * A tray of the component's own: `open` shows it, and `draw` puts its content into it.
 *
 *     const tray = useTray(self, { trayType: 'fixedHeader', header: <Title /> });
 *     return <><Pressable onPress={tray.open} />{tray.draw(<Choices />)}</>;
 *
 * What is in it closes it with `useNodeScope().ground.close()`.
 */
export function useTray(self: IdentifiableComponent, { nodes, onOpen, onClose, ...tray }: Options) {
  const overlay = useOverlay(self, onClose);
  return {
    layer: overlay.layer,
    open: () => overlay.open({ modal: tray.modal ?? true, onOpen }, nodes),
    draw: (content: ReactNode) => overlay.draw(<TrayPanel {...tray}>{content}</TrayPanel>),
  };
}
