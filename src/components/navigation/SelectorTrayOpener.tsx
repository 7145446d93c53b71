import type { ComponentProps, ReactNode } from 'react';
import { NodeView } from '../../engine/nodes/NodeView';
import type { NodeDefinition } from '../../engine/nodes/node';
import { useDrawableNodeOrReportError } from '../../engine/nodes/useDrawableNodes';
import { PressAreaIgnoringInnerButtons } from '../overlays/PressAreaIgnoringInnerButtons';
import { SelectorSheet } from '../overlays/SelectorSheet';
import { useTray } from '../overlays/useTray';

interface Props {
  readonly header?: NodeDefinition | undefined;
  readonly items: readonly NodeDefinition[];
  /**
   * A node that replaces `header` and `items` in the tray. If the app can't draw this node, the tray shows `header` and
   * `items`.
   */
  readonly content?: NodeDefinition | undefined;
  readonly willPopAfterSelect: boolean;
  readonly onSelect: ComponentProps<typeof SelectorSheet>['onSelect'];
  readonly testId: string | undefined;
  readonly children: ReactNode;
}

/** An area that opens a tray when it is tapped. In the tray, shoppers select an item from a list. */
export function SelectorTrayOpener({ content, testId, children, ...sheetProps }: Props): ReactNode {
  const tray = useTray({ stableId: testId }, { trayType: 'pulldown', openerTestId: testId });
  const drawableContent = useDrawableNodeOrReportError(content);
  return (
    <>
      <PressAreaIgnoringInnerButtons onPress={tray.open} testId={testId}>
        {children}
      </PressAreaIgnoringInnerButtons>
      {tray.draw(drawableContent ? <NodeView node={drawableContent} /> : <SelectorSheet {...sheetProps} />)}
    </>
  );
}
