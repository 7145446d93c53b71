import { type ReactNode, use, useEffect, useEffectEvent, useRef } from 'react';
import { imageFill } from '../../design/enumerations';
import { look } from '../../design/look';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { NodeScopeContext } from '../../engine/nodes/scope';
import type { Props } from '../../engine/nodes/settle';
import { byItself } from '../../engine/state/chain';
import { required } from '../../records/kinds';
import { record } from '../../records/record';
import { namedPicture } from '../named';
import css from './Animation.module.css';
import { pictureSource, shortly } from './pictureAddress';

export const ImageAnimationDefinition = record('ImageAnimationDefinition', {
  ...header,
  /** The address of a document in the common JSON animation format. */
  path: required(bound.text()),
  /** The package of a bundled document. */
  package: bound.text(),
  /** False: it rests on its first frame. */
  animate: bound.truth(),
  repeat: bound.truth(),
  /** Plays back to the start, too. */
  reverse: bound.truth(),
  /** With one measure alone its place is a square, and without any as large as the animation. */
  width: bound.real(),
  height: bound.real(),
  fit: bound.oneOf(imageFill)(),
  onWarning: action(),
  onError: action(),
  onLoaded: action(),
  onFinished: action(),
});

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
  const scope = use(NodeScopeContext);

  const loaded = useEffectEvent(() => byItself(() => props.onLoaded?.()));
  const finished = useEffectEvent(() => byItself(() => props.onFinished?.()));
  const warning = useEffectEvent((message: string) => byItself(() => props.onWarning?.(message)));
  const failed = useEffectEvent(({ message }: Error) => {
    const error = new Error(`The animation ${shortly(path)} can't be shown: ${message}.`);
    scope?.report({ type: 'imageAnimation', key: testId, error });
    byItself(() => props.onError?.());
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

  // One measure has its place before the animation has come, whatever shape that turns out to have.
  const isSquare = (width === undefined) !== (height === undefined);
  return (
    <div
      ref={box}
      className={`${css.animation} ${look({ width: width ?? height, height, aspectRatio: isSquare ? 1 : undefined })}`}
      data-testid={testId}
      {...namedPicture(label)}
    />
  );
}
