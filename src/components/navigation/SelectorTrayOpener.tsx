import { type ComponentProps, type ReactNode, useMemo } from 'react';
import { NodeView } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { useDrawableNodes } from '../../engine/nodes/useDrawableNodes';
import { SelectorSheet } from '../overlays/SelectorSheet';
import { SinglePressArea } from '../overlays/SinglePressArea';
import { useTray } from '../overlays/useTray';

interface Props {
  readonly header?: NodeDefinition | undefined;
  readonly items: readonly NodeDefinition[];
  /** Shows in the tray in place of header and items, if it can be drawn. */
  readonly content?: NodeDefinition | undefined;
  readonly willPopAfterSelect: boolean;
  readonly onSelect: ComponentProps<typeof SelectorSheet>['onSelect'];
  readonly testId: string | undefined;
  readonly children: ReactNode;
}

/** A press opens a tray in which the shopper chooses one of several things. */
export function SelectorTrayOpener({ content, testId, children, ...sheet }: Props): ReactNode {
  const tray = useTray({ identity: testId }, { trayType: 'pulldown', openerTestId: testId });
  const [own] = useDrawableNodes(useMemo(() => (content ? [content] : []), [content]));
  return (
    <>
      <SinglePressArea onPress={tray.open} testId={testId}>
        {children}
      </SinglePressArea>
      {tray.draw(own ? <NodeView node={own} /> : <SelectorSheet {...sheet} />)}
    </>
  );
}
