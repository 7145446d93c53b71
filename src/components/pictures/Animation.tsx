import { type ReactNode, type RefObject, use, useEffect, useEffectEvent, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import { imageFill } from '../../design/enumerations';
import { action } from '../../engine/actions/records';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import type { Props } from '../../engine/nodes/resolveProperties';
import { runAsAutomaticAction } from '../../engine/state/causeChain';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { ariaImageAttributes } from '../ariaRole';
import css from './Animation.module.css';
import { quoteUrlWithoutQuery, resolvePictureSource } from './pictureUrl';

export const ImageAnimationDefinition = record('ImageAnimationDefinition', {
  ...header,
  /** The URL of a Lottie animation, which is a JSON file. */
  path: required(bound.text()),
  /** For an animation that is part of the app: the package that contains the animation. */
  package: bound.text(),
  /** If false, only the first frame is shown. Default: true. */
  animate: bound.boolean(),
  /** Starts the animation again when it has ended. */
  repeat: bound.boolean(),
  /** Plays the animation backwards after it has ended. */
  reverse: bound.boolean(),
  /** In pixels. Default: the same as `height`. If both are missing, the animation has its own size. */
  width: bound.real(),
  /** In pixels. Default: the same as `width`. If both are missing, the animation has its own size. */
  height: bound.real(),
  /** How the animation fills its frame. Default: "fit", which shows all of it. */
  fit: bound.oneOf(imageFill)(),
  /** The action that runs if a frame can't be drawn. The backend receives the reason as `error`. */
  onWarning: action(),
  /** The action that runs if the animation can't be loaded. */
  onError: action(),
  /** The action that runs when the animation has loaded. */
  onLoaded: action(),
  /** The action that runs when the animation ends for the first time. */
  onFinished: action(),
});

type AnimationProps = Props<typeof ImageAnimationDefinition, CodeProps>;

interface CodeProps {
  readonly path: string;
  readonly label?: string | undefined;
  readonly onWarning?: ((message: string) => void) | undefined;
}

/**
 * Draws a vector animation in the Lottie format. The player is a chunk of its own, which loads together with the first
 * animation.
 */
export function Animation(props: AnimationProps): ReactNode {
  const { width, height, label, testId } = props;
  const container = useRef<HTMLDivElement>(null);
  useAnimation(container, props);
  // If only the width or only the height is given, the frame is a square. So the size of the frame is known before the
  // animation has loaded, and the content around the frame doesn't move.
  const isSquare = (width === undefined) !== (height === undefined);
  const sizeClass = cssClass({ width: width ?? height, height, aspectRatio: isSquare ? 1 : undefined });
  return (
    <div
      ref={container}
      className={`${css.animation} ${sizeClass}`}
      data-testid={testId}
      {...ariaImageAttributes(label)}
    />
  );
}

/**
 * Plays an animation in the container, and runs the document's actions when the animation loads, ends or fails. The
 * animation starts again if its URL or a playback option changes.
 */
function useAnimation(container: RefObject<HTMLElement | null>, props: AnimationProps): void {
  const { path, package: packageName, animate = true, repeat = false, reverse = false, fit = 'fit' } = props;
  const reportError = useReportAnimationError(props);

  // The animation runs its actions without a tap, so they are automatic actions. The app never counts an automatic
  // action as an order by the shopper.
  const onLoaded = useEffectEvent(() => runAsAutomaticAction(() => props.onLoaded?.()));
  const onFinished = useEffectEvent(() => runAsAutomaticAction(() => props.onFinished?.()));
  const onWarning = useEffectEvent((message: string) => runAsAutomaticAction(() => props.onWarning?.(message)));
  const onError = useEffectEvent((error: Error) => {
    reportError(error);
    runAsAutomaticAction(() => props.onError?.());
  });

  useEffect(() => {
    const element = container.current;
    if (!element) return;
    const abortController = new AbortController();
    const { signal } = abortController;
    const options = { animate, repeat, reverse, fill: fit };
    loadAnimation(path, packageName, signal)
      .then(([{ loadAndStartAnimation }, response]) =>
        loadAndStartAnimation(element, response, options, { onLoaded, onWarning, onFinished }, signal),
      )
      .catch((error) => {
        if (!signal.aborted) onError(error);
      });
    return () => abortController.abort();
  }, [container, path, packageName, animate, repeat, reverse, fit]);
}

/** Returns a function that reports why the animation can't be shown. */
function useReportAnimationError({ path, testId }: AnimationProps): (error: Error) => void {
  const scope = use(NodeScopeContext);
  return ({ message }) => {
    const error = new Error(`The animation ${quoteUrlWithoutQuery(path)} can't be shown: ${message}.`);
    scope?.report({ type: 'imageAnimation', key: testId, error });
  };
}

/** Loads an animation, and at the same time the code of the player. */
async function loadAnimation(path: string, packageName: string | undefined, signal: AbortSignal) {
  const source = resolvePictureSource(path, packageName);
  if (!source) throw new Error('its URL is not allowed');
  return Promise.all([import('./loadAndStartAnimation'), fetch(source.url, { signal })]);
}
