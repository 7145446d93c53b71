import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { captureFocus, restoreFocus } from './focus';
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
  const [known, setKnown] = useState(overlays);
  const [leaving, setLeaving] = useState<readonly OpenOverlay[]>([]);
  if (known !== overlays) {
    setKnown(overlays);
    setLeaving([...leaving, ...known].filter(({ id }) => !overlays.some((overlay) => overlay.id === id)));
  }
  const withinReach = overlays.findLastIndex(({ modal }) => modal);
  return (
    <>
      <div className={className} inert={withinReach >= 0}>
        {children}
      </div>
      {[...overlays, ...leaving].map((overlay, index) => (
        <Place
          key={overlay.id}
          inert={index < withinReach || index >= overlays.length}
          onGone={index < overlays.length ? undefined : () => setLeaving((all) => all.filter((one) => one !== overlay))}
        >
          {overlay.view}
        </Place>
      ))}
    </>
  );
}

interface PlaceProps {
  readonly inert: boolean;
  /** Called when the closing transition has ended. Only overlays that are closing have this callback. */
  readonly onGone: (() => void) | undefined;
  readonly children: ReactNode;
}

function Place({ inert, onGone, children }: PlaceProps): ReactNode {
  const place = useRef<HTMLDivElement>(null);
  const [before] = useState(() => captureFocus());
  const end = useEffectEvent(() => onGone?.());
  const isLeaving = onGone !== undefined;
  useLayoutEffect(() => {
    if (!isLeaving) return;
    const page = place.current?.parentElement;
    if (page) restoreFocus(before, page);
    void endOfMotion(place.current).then(() => end());
  }, [isLeaving, before]);
  return (
    <div ref={place} inert={inert} data-overlay data-leaving={isLeaving || undefined}>
      {children}
    </div>
  );
}

function endOfMotion(element: HTMLElement | null): Promise<unknown> {
  const motions = element?.getAnimations({ subtree: true }) ?? [];
  const transitions = motions.filter((motion) => motion instanceof CSSTransition);
  return Promise.allSettled(transitions.map(({ finished }) => finished));
}
