import { type ReactNode, useContext, useEffect, useEffectEvent, useRef } from 'react';
import type { imageFill } from '../../design/enumerations';
import { look } from '../../design/look';
import { NodeScopeContext } from '../../engine/nodes/scope';
import css from './Animation.module.css';
import { pictureSource, shortly } from './pictureAddress';

export interface AnimationProps {
  /** The address of a document in the common JSON animation format. */
  readonly path: string;
  /** The package of a bundled document. */
  readonly package?: string | undefined;
  /** False: it rests on its first frame. */
  readonly animate?: boolean | undefined;
  readonly repeat?: boolean | undefined;
  /** Plays back to the start, too. */
  readonly reverse?: boolean | undefined;
  /** The animation's own size when not given. */
  readonly width?: number | undefined;
  readonly height?: number | undefined;
  readonly fill?: (typeof imageFill.names)[number] | undefined;
  readonly label?: string | undefined;
  readonly onLoaded?: (() => void) | undefined;
  readonly onError?: (() => void) | undefined;
  readonly onWarning?: ((message: string) => void) | undefined;
  readonly onFinished?: (() => void) | undefined;
  readonly testId?: string | undefined;
}

/** A vector animation. Its player is loaded with the first one. */
export function Animation(props: AnimationProps): ReactNode {
  const { path, package: packageName, animate = true, repeat = false, reverse = false, fill = 'fit' } = props;
  const { width, height, label, testId } = props;
  const box = useRef<HTMLDivElement>(null);
  const scope = useContext(NodeScopeContext);

  const loaded = useEffectEvent(() => props.onLoaded?.());
  const finished = useEffectEvent(() => props.onFinished?.());
  const warning = useEffectEvent((message: string) => props.onWarning?.(message));
  const failed = useEffectEvent((cause: unknown) => {
    scope?.report({
      type: 'imageAnimation',
      error: new Error(`The animation ${shortly(path)} can't be shown.`, { cause }),
    });
    props.onError?.();
  });

  useEffect(() => {
    const end = new AbortController();
    const start = async (element: HTMLElement) => {
      const source = pictureSource(path, packageName);
      if (!source) throw new Error('its address is not allowed');
      const loading = [import('./playAnimation'), fetch(source.url, { signal: end.signal })] as const;
      const [{ playAnimation }, answer] = await Promise.all(loading);
      const playing = { animate, repeat, reverse, fill };
      await playAnimation(element, answer, playing, { loaded, warning, finished }, end.signal);
    };
    if (box.current) {
      start(box.current).catch((cause) => {
        if (!end.signal.aborted) failed(cause);
      });
    }
    return () => end.abort();
  }, [path, packageName, animate, repeat, reverse, fill]);

  const named = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true };
  return (
    <div
      ref={box}
      className={`${css.animation} ${look({ width: width ?? (height && 'fit-content'), height })}`}
      data-testid={testId}
      {...named}
    />
  );
}
