import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { captureFocusedElement, restoreFocus } from './focus';
import type { OpenOverlay } from './layer';

interface Props {
  /** The open overlays, from the lowest to the highest. */
  readonly overlays: readonly OpenOverlay[];
  readonly className?: string | undefined;
  /** The page below the overlays. */
  readonly children: ReactNode;
}

/**
 * Draws a page and the overlays above it. An overlay that closes is inert at once, but stays mounted until its closing
 * transition has ended. The style sheets define this transition under `[data-leaving]`. If the overlay is opened again
 * during the transition, the transition runs back from the current position.
 */
export function Overlays({ overlays, className, children }: Props): ReactNode {
  const { closing, removeClosed } = useClosingOverlays(overlays);
  const topModalIndex = overlays.findLastIndex(({ modal }) => modal);
  return (
    <>
      <div className={className} inert={topModalIndex >= 0}>
        {children}
      </div>
      {[...overlays, ...closing].map((overlay, index) => {
        const isOpen = index < overlays.length;
        return (
          <OverlayContainer
            key={overlay.id}
            id={overlay.id}
            inert={index < topModalIndex || !isOpen}
            isClosing={!isOpen}
            onClosed={() => removeClosed(overlay)}
          >
            {overlay.view}
          </OverlayContainer>
        );
      })}
    </>
  );
}

/**
 * Returns the overlays whose closing transition is running. Call `removeClosed` when the transition of an overlay has
 * ended.
 */
function useClosingOverlays(overlays: readonly OpenOverlay[]) {
  const [previous, setPrevious] = useState(overlays);
  const [closing, setClosing] = useState<readonly OpenOverlay[]>([]);
  // Set the state during the render, so that React renders again before it draws anything. An effect would run too
  // late: React would first remove the overlay that is closing.
  if (previous !== overlays) {
    setPrevious(overlays);
    setClosing([...closing, ...previous].filter(({ id }) => !overlays.some((overlay) => overlay.id === id)));
  }
  const removeClosed = (closed: OpenOverlay) => setClosing((all) => all.filter((overlay) => overlay !== closed));
  return { closing, removeClosed };
}

interface OverlayContainerProps {
  readonly id: string;
  readonly inert: boolean;
  /** Whether the closing transition is running. */
  readonly isClosing: boolean;
  /** Called when the closing transition has ended. */
  readonly onClosed: () => void;
  readonly children: ReactNode;
}

/** The element around one overlay. When the overlay closes, the element that was focused before gets the focus back. */
function OverlayContainer({ id, inert, isClosing, onClosed, children }: OverlayContainerProps): ReactNode {
  const container = useRef<HTMLDivElement>(null);
  const [focusBefore] = useState(() => captureFocusedElement());
  const handleClosed = useEffectEvent(() => onClosed());
  useLayoutEffect(() => {
    if (!isClosing) return;
    const page = container.current?.parentElement;
    if (page) restoreFocus(focusBefore, page);
    void waitForTransitions(container.current).then(() => handleClosed());
  }, [isClosing, focusBefore]);
  return (
    <div ref={container} inert={inert} data-overlay={id} data-leaving={isClosing || undefined}>
      {children}
    </div>
  );
}

function waitForTransitions(element: HTMLElement | null): Promise<unknown> {
  const animations = element?.getAnimations({ subtree: true }) ?? [];
  const transitions = animations.filter((animation) => animation instanceof CSSTransition);
  return Promise.allSettled(transitions.map(({ finished }) => finished));
}
