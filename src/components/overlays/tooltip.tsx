import { type MouseEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { useOverlay } from '../../engine/overlays/useOverlay';
import { runWhenVisible } from '../../platform/runWhenVisible';
import { oneOf, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/UnstyledButton';
import layout from '../layout/layout.module.css';
import { Text } from '../text/Text';
import css from './tooltip.module.css';

const TooltipDefinition = record('TooltipDefinition', {
  ...header,
  /** The text. With null there is no tooltip. */
  tooltip: requiredOrNull(bound.text()),
  /** "active" shows the text after a tap, "passive" after a long press. */
  interaction: bound.oneOf(oneOf(['passive', 'active']))('passive'),
  /** On which side of the child the text appears. */
  position: bound.oneOf(oneOf(['bottom', 'top', 'left', 'right']))('bottom'),
  /** The node that the tooltip describes. */
  child: bound.node(),
});

/** How long a tooltip is visible, including its animations. */
const bubbleLifetimeMs = 2300;

/** How long a finger must rest on the child before the tooltip appears. */
const longPressMs = 500;

const areaClass = `${layout.box} ${css.area}`;

/**
 * Shows a short text next to its child. The text appears after a tap if `interaction` is "active", and otherwise after
 * a long press.
 */
export const tooltip = component(
  TooltipDefinition,
  ({ tooltip, interaction, position, child }, self) => {
    const overlay = useOverlay();
    const [shownAt, setShownAt] = useState(0);
    const anchorName = `--${useId()}`;
    const open = () => {
      setShownAt(performance.now());
      overlay.open({ isIgnoredByBackButton: true });
    };
    const content = child && <NodeView node={child} />;
    if (tooltip === undefined) return <div {...self.root}>{content}</div>;
    return (
      <div {...self.root} className={areaClass} style={{ anchorName }}>
        {interaction === 'active' ? (
          <PressArea className={areaClass} label={tooltip} onPress={open}>
            {content}
          </PressArea>
        ) : (
          <LongPressArea label={tooltip} onPress={open}>
            {content}
          </LongPressArea>
        )}
        {overlay.draw(
          // biome-ignore lint/a11y/useKeyWithClickEvents: a tap only closes the tooltip earlier
          <div
            className={css.bubble}
            role="tooltip"
            data-position={position}
            style={{ positionAnchor: anchorName }}
            onClick={overlay.layer?.close}
          >
            <Text color="inherit" testId={self.partName('tooltip')}>
              {tooltip}
            </Text>
            <CloseTooltipAfterLifetime key={shownAt} />
          </div>,
        )}
      </div>
    );
  },
  { padding: 'no' },
);

interface Props {
  /** The label of an invisible button that opens the tooltip for keyboard and screen reader users. */
  readonly label: string;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

/**
 * Runs `onPress` after a long press. Taps work as usual for the components inside, but a long press doesn't reach them.
 */
function LongPressArea({ label, onPress, children }: Props): ReactNode {
  return (
    <div className={`${areaClass} ${css.longPressArea}`} {...useLongPressHandlers(onPress)}>
      <button type="button" className={css.button} aria-label={label} onClick={onPress} />
      {children}
    </div>
  );
}

/** Returns event handlers for an element. They call `onLongPress` once for each long press on the element. */
function useLongPressHandlers(onLongPress: () => void) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isLongPress = useRef(false);
  const stopTimer = () => clearTimeout(timer.current);
  const handleLongPress = () => {
    stopTimer();
    if (!isLongPress.current) onLongPress();
    isLongPress.current = true;
  };
  return {
    onPointerDown() {
      isLongPress.current = false;
      timer.current = setTimeout(handleLongPress, longPressMs);
    },
    onPointerUp: stopTimer,
    onPointerCancel: stopTimer,
    onPointerLeave: stopTimer,
    onContextMenu(event: MouseEvent) {
      // Phones fire `contextmenu` after a long press, and some phones fire it before our own timer for long presses
      // ends. `preventDefault` keeps the phone's own menu closed.
      if (!['touch', 'pen'].includes((event.nativeEvent as PointerEvent).pointerType)) return;
      event.preventDefault();
      handleLongPress();
    },
    onClickCapture(event: MouseEvent) {
      // The click at the end of a long press must not reach the components inside. `detail` is 0 for keyboard clicks.
      if (isLongPress.current && event.detail > 0) event.stopPropagation();
    },
  };
}

function CloseTooltipAfterLifetime(): ReactNode {
  const { close } = useNodeScope().layer;
  useEffect(() => runWhenVisible(close, bubbleLifetimeMs), [close]);
  return null;
}
