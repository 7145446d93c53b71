import { type ReactNode, useContext, useEffect, useEffectEvent, useRef } from 'react';
import { look } from '../../design/look';
import { NodeScopeContext } from '../../engine/nodes/scope';
import type { Props } from '../../engine/nodes/settle';
import css from './Animation.module.css';
import type { ImageAnimationDefinition } from './definitions';
import { pictureSource, shortly } from './pictureAddress';

type AnimationProps = Props<typeof ImageAnimationDefinition, CodeProps>;

interface CodeProps {
  readonly path: string;
  readonly label?: string | undefined;
  readonly onWarning?: ((message: string) => void) | undefined;
}

/** A vector animation. Its player is loaded with the first one. */
export function Animation(props: AnimationProps): ReactNode {
  const { path, package: packageName, animate = true, repeat = false, reverse = false, fit = 'fit' } = props;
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
      const playing = { animate, repeat, reverse, fill: fit };
      await playAnimation(element, answer, playing, { loaded, warning, finished }, end.signal);
    };
    if (box.current) {
      start(box.current).catch((cause) => {
        if (!end.signal.aborted) failed(cause);
      });
    }
    return () => end.abort();
  }, [path, packageName, animate, repeat, reverse, fit]);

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
