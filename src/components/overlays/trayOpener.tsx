/*
 * Draws a page node whose child opens a tray when pressed. The node's properties are split:
 * `child` and `content` are drawn here, while the rest goes to `useTray`, which returns `open` and
 * `draw`. The press area and the timer for opening on load share that one `open`, so both lead to
 * the same tray. `disabled` takes away only the press; the timer doesn't look at it.
 */
import { useEffect, useEffectEvent } from 'react';
import { component } from '../../engine/nodes/component';
import { NodeView } from '../../engine/nodes/NodeView';
import { TrayDefinition, TrayLegacyProperties } from './definitions';
import { useTray } from './useTray';
import { WholePress } from './WholePress';

/** A tray of a page document: its child stands in the page, and a press on it opens the tray. */
export const tray = component(
  TrayDefinition,
  ({ key, child, content, headerWidget, disabled, onOpen, onClose, ...properties }, self) => {
    const tray = useTray({
      ...properties,
      header: headerWidget && <NodeView node={headerWidget} />,
      onOpen,
      onClose,
      testId: self.part('content'),
    });
    useOpeningOnLoad(tray.open, properties);
    return (
      <>
        <WholePress
          onPress={disabled ? undefined : tray.open}
          testId={self.root['data-testid']}
          buttonTestId={self.part('gesture_detector')}
        >
          <NodeView node={child} />
        </WholePress>
        {tray.draw(<NodeView node={content} />)}
      </>
    );
  },
  {
    older: {
      record: TrayLegacyProperties,
      rules: {
        trayType: {
          first: [
            ['title', 'fixedHeader'],
            ['avoidCloseByNavigation', 'criticalityHigh'],
            ['avoidBottomSheetResize', 'closable'],
            ['showCloseButton', 'closable'],
          ],
          else: 'static',
        },
        'styleOverrides.height': { from: 'height' },
      },
      style: 'if absent',
    },
    padding: 'no',
  },
);

function useOpeningOnLoad(open: () => void, properties: { openOnLoad: boolean; openOnLoadDelay: number }): void {
  const { openOnLoad, openOnLoadDelay } = properties;
  // An effect event calls the `open` of the latest render without being a dependency. If `open`
  // were a dependency, each render with a new function would restart the delay.
  const openNow = useEffectEvent(open);
  useEffect(() => {
    if (!openOnLoad) return;
    const timer = setTimeout(() => openNow(), openOnLoadDelay);
    // Without this, a timer that is still running would open the tray after the component has
    // gone, or a second time after the delay has changed.
    return () => clearTimeout(timer);
  }, [openOnLoad, openOnLoadDelay]);
}
