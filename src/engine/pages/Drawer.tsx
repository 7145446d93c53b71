import { type ReactNode, type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { useNodeScope } from '../nodes/component';
import { NodeView } from '../nodes/NodeView';
import type { NodeDefinition } from '../nodes/node';
import { OverlayPanel } from '../overlays/OverlayPanel';
import { useOverlay } from '../overlays/useOverlay';
import css from './Drawer.module.css';

interface Props {
  readonly node: NodeDefinition;
  /**
   * The side of the screen. Default: "start", which is the left side, or the right side in languages such as Arabic.
   */
  readonly side?: 'start' | 'end';
  readonly onChange?: ((isOpen: boolean) => void) | undefined;
  /** The button that opens the drawer for shoppers who can't swipe. Default: a button of its own. */
  readonly opener?: RefObject<HTMLButtonElement | null> | undefined;
}

/**
 * A panel that slides in from a side of its parent element. A swipe from that edge opens it. A tap beside the drawer
 * and the back button close it.
 */
export function Drawer({ node, side = 'start', onChange, opener: given }: Props): ReactNode {
  const own = useRef<HTMLButtonElement>(null);
  const opener = given ?? own;
  const overlay = useOverlay({ identity: `drawer ${side}` }, () => onChange?.(false));
  const open = () => overlay.open({ modal: true, closesOnNavigation: true, onOpen: () => onChange?.(true) }, node);
  const openBySwipe = useEffectEvent(open);
  useEffect(() => {
    const frame = opener.current?.parentElement;
    return frame ? followEdgeSwipes(frame, side, () => openBySwipe()) : undefined;
  }, [opener, side]);
  const label = labelOf(node);
  return (
    <>
      <button ref={opener} type="button" className={css[side]} aria-haspopup="dialog" onClick={open}>
        {label}
      </button>
      {overlay.draw(
        <DrawerPanel side={side} label={label}>
          <NodeView node={node} />
        </DrawerPanel>,
      )}
    </>
  );
}

export function labelOf({ parameters: { semanticLabel } }: NodeDefinition): string {
  return typeof semanticLabel === 'string' ? semanticLabel : '☰';
}

interface PanelProps {
  readonly side: 'start' | 'end';
  /** The name of the drawer for screen readers. */
  readonly label: string;
  readonly children: ReactNode;
}

function DrawerPanel({ side, label, children }: PanelProps): ReactNode {
  const { close } = useNodeScope().layer;
  return (
    <OverlayPanel side={side} modal label={label} onDismiss={close} className={css.drawer}>
      {children}
    </OverlayPanel>
  );
}

/** A swipe opens the drawer if it begins within `maxEdgeDistancePx` of the edge and is longer than `minSwipePx`. */
const maxEdgeDistancePx = 40;
const minSwipePx = 40;

function followEdgeSwipes(frame: HTMLElement, side: 'start' | 'end', open: () => void): () => void {
  let start: Touch | undefined;
  const onStart = ({ touches: [touch] }: TouchEvent) => {
    const { left, right } = frame.getBoundingClientRect();
    const fromLeft = isRightToLeft(frame) === (side === 'end');
    const distance = touch && (fromLeft ? touch.clientX - left : right - touch.clientX);
    start = distance !== undefined && distance < maxEdgeDistancePx ? touch : undefined;
  };
  const onMove = ({ touches: [touch] }: TouchEvent) => {
    if (!start || !touch) return;
    const across = Math.abs(touch.clientX - start.clientX);
    const along = Math.abs(touch.clientY - start.clientY);
    if (along > across) start = undefined;
    else if (across > minSwipePx) {
      start = undefined;
      open();
    }
  };
  const going = new AbortController();
  frame.addEventListener('touchstart', onStart, { passive: true, signal: going.signal });
  frame.addEventListener('touchmove', onMove, { passive: true, signal: going.signal });
  return () => going.abort();
}
