import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { captureFocus, restoreFocus } from './focus';
import type { OpenOverlay } from './layer';

interface Props {
  /** From the lowest to the one on top. */
  readonly overlays: readonly OpenOverlay[];
  readonly className?: string | undefined;
  /** The page. */
  readonly children: ReactNode;
}

/**
 * A page and what lies over it. What closes is out of reach at once, but is drawn until its motion has ended; the motion
 * is a transition of the style sheet's, under `[data-leaving]`. Opened again meanwhile, it turns round where it is.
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
  /** Given when it leaves: called when nothing of it moves any more. */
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
