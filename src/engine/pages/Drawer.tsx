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
  /** The button that opens the drawer for shoppers who can't swipe. By default, the drawer draws a button itself. */
  readonly opener?: RefObject<HTMLButtonElement | null> | undefined;
}

/**
 * A panel that slides in from a side of its parent element. A swipe from that edge opens the drawer. A tap outside the
 * drawer closes it, and so does the back button.
 */
export function Drawer({ node, side = 'start', onChange, opener: givenOpener }: Props): ReactNode {
  const ownOpener = useRef<HTMLButtonElement>(null);
  const opener = givenOpener ?? ownOpener;
  const overlay = useOverlay({ stableId: `drawer ${side}` }, () => onChange?.(false));
  // After a tap or swipe, the drawer doesn't open until the code for the components in `node` has loaded.
  const open = () => overlay.open({ modal: true, closesOnNavigation: true, onOpen: () => onChange?.(true) }, node);
  useEdgeSwipe(opener, side, open);
  const label = getDrawerLabel(node);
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

export function getDrawerLabel({ parameters: { semanticLabel } }: NodeDefinition): string {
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

/** Calls `onSwipe` when the shopper swipes from a side of the element that contains `opener`. */
function useEdgeSwipe(opener: RefObject<HTMLElement | null>, side: 'start' | 'end', onSwipe: () => void): void {
  const handleSwipe = useEffectEvent(onSwipe);
  useEffect(() => {
    const frame = opener.current?.parentElement;
    return frame ? listenForEdgeSwipes(frame, side, () => handleSwipe()) : undefined;
  }, [opener, side]);
}

function listenForEdgeSwipes(frame: HTMLElement, side: 'start' | 'end', onSwipe: () => void): () => void {
  let start: Touch | undefined;
  const handleStart = ({ touches: [touch] }: TouchEvent) => {
    start = touch && measureEdgeDistance(frame, side, touch) < maxEdgeDistancePx ? touch : undefined;
  };
  const handleMove = ({ touches: [touch] }: TouchEvent) => {
    if (!start || !touch) return;
    const horizontal = Math.abs(touch.clientX - start.clientX);
    const vertical = Math.abs(touch.clientY - start.clientY);
    const isScroll = vertical > horizontal;
    const isSwipe = !isScroll && horizontal > minSwipePx;
    if (isScroll || isSwipe) start = undefined;
    if (isSwipe) onSwipe();
  };
  const listeners = new AbortController();
  const options = { passive: true, signal: listeners.signal };
  frame.addEventListener('touchstart', handleStart, options);
  frame.addEventListener('touchmove', handleMove, options);
  return () => listeners.abort();
}

function measureEdgeDistance(frame: HTMLElement, side: 'start' | 'end', touch: Touch): number {
  const { left, right } = frame.getBoundingClientRect();
  const isLeftSide = isRightToLeft(frame) === (side === 'end');
  return isLeftSide ? touch.clientX - left : right - touch.clientX;
}
