import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { useOverlay } from '../../engine/overlays/useOverlay';
import { runWhenVisible } from '../../platform/runWhenVisible';
import { oneOf, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { PressArea } from '../buttons/Pressable';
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
  /** The node that the text is about. */
  child: bound.node(),
});

/** So long the bubble is there from its coming to its going, in milliseconds. */
const bubbleLifetimeMs = 2300;

/** So long a finger rests on what it asks about. */
const longPressMs = 500;

const area = `${layout.box} ${css.area}`;

/** Shows a short text beside its child: after a tap when it is "active", after a long press when it is "passive". */
export const tooltip = component(
  TooltipDefinition,
  ({ tooltip, interaction, position, child }, self) => {
    const overlay = useOverlay();
    const [shownAt, setShownAt] = useState(0);
    const anchorName = `--${useId()}`;
    const show = () => {
      setShownAt(performance.now());
      overlay.open({ isIgnoredByBackButton: true });
    };
    const content = child && <NodeView node={child} />;
    if (tooltip === undefined) return <div {...self.root}>{content}</div>;
    return (
      <div {...self.root} className={area} style={{ anchorName }}>
        {interaction === 'active' ? (
          <PressArea className={area} label={tooltip} onPress={show}>
            {content}
          </PressArea>
        ) : (
          <LongPressArea label={tooltip} onPress={show}>
            {content}
          </LongPressArea>
        )}
        {overlay.draw(
          // biome-ignore lint/a11y/useKeyWithClickEvents: for fingers; for others it goes by itself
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
            <CloseAfterLifetime key={shownAt} />
          </div>,
        )}
      </div>
    );
  },
  { padding: 'no' },
);

interface Props {
  /** Screen readers and keyboards have a button with this name. */
  readonly label: string;
  readonly onPress: () => void;
  readonly children: ReactNode;
}

/** A tap goes to what is inside, and a long press doesn't. */
function LongPressArea({ label, onPress, children }: Props): ReactNode {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isHeld = useRef(false);
  const stop = () => clearTimeout(timer.current);
  const hold = () => {
    stop();
    if (!isHeld.current) onPress();
    isHeld.current = true;
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: for fingers; keyboards have the button inside
    <div
      className={`${area} ${css.held}`}
      onPointerDown={() => {
        isHeld.current = false;
        timer.current = setTimeout(hold, longPressMs);
      }}
      onContextMenu={(event) => {
        // Phones that know of a long press first would open a menu of their own.
        if (!['touch', 'pen'].includes((event.nativeEvent as PointerEvent).pointerType)) return;
        event.preventDefault();
        hold();
      }}
      onClickCapture={(event) => {
        if (isHeld.current && event.detail > 0) event.stopPropagation();
      }}
      onPointerUp={stop}
      onPointerCancel={stop}
      onPointerLeave={stop}
    >
      <button type="button" className={css.button} aria-label={label} onClick={onPress} />
      {children}
    </div>
  );
}

/** Takes the bubble away when its time is over. */
function CloseAfterLifetime(): ReactNode {
  const { close } = useNodeScope().layer;
  useEffect(() => runWhenVisible(close, bubbleLifetimeMs), [close]);
  return null;
}
