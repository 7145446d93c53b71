import type { AnimationItem } from 'lottie-web';
// This build of the player doesn't evaluate expressions: an animation can come from any server, and must not run code.
import player from 'lottie-web/build/player/lottie_light';
import type { imageFill } from '../../design/enumerations';
import { isMap } from '../../records/codecs';

interface PlaybackOptions {
  /** If false, only the first frame is shown. */
  readonly animate: boolean;
  readonly repeat: boolean;
  /** Whether the animation plays backwards after it has ended. */
  readonly reverse: boolean;
  readonly fill: Fill;
}

interface PlaybackCallbacks {
  readonly onLoaded: () => void;
  /** Called once if a frame can't be drawn. */
  readonly onWarning: (message: string) => void;
  /**
   * Called when the animation reaches its last frame. With `repeat` but without `reverse`, it is called only the first
   * time.
   */
  readonly onFinished: () => void;
}

type Fill = (typeof imageFill.names)[number];

/**
 * Plays a Lottie animation inside the element until the signal is aborted. The animation is read from an HTTP response.
 */
export async function loadAndStartAnimation(
  element: HTMLElement,
  response: Response,
  options: PlaybackOptions,
  callbacks: PlaybackCallbacks,
  signal: AbortSignal,
): Promise<void> {
  const document = await parseAnimation(response);
  if (signal.aborted) return;
  const animation = player.loadAnimation({
    container: element,
    animationData: document,
    autoplay: false,
    loop: false,
    rendererSettings: { preserveAspectRatio: aspectRatioModes.get(options.fill) ?? 'xMidYMid meet' },
  });
  signal.addEventListener('abort', () => animation.destroy());
  if (!animation.isLoaded) throw new Error("the player can't read it");
  fitIntoFrame(element, document, options.fill);
  const stopListening = animation.addEventListener('error', (error: { nativeError?: unknown } | undefined) => {
    stopListening();
    callbacks.onWarning(String(error?.nativeError));
  });
  callbacks.onLoaded();
  if (options.animate) startPlayback(animation, options, callbacks);
}

interface AnimationDocument {
  readonly w: number;
  readonly h: number;
}

async function parseAnimation(response: Response): Promise<AnimationDocument> {
  if (!response.ok) throw new Error(`the response has the status ${response.status}`);
  // Ignore the browser's error for invalid JSON. Its message quotes the JSON, which must not get into error reports.
  const document = await response.json().catch(() => undefined);
  if (!isMap(document) || !Array.isArray(document.layers)) throw new Error('it is not a Lottie animation');
  // The URLs of fonts are removed, because the player would load them as style sheets for the whole app.
  const fonts = isMap(document.fonts) && Array.isArray(document.fonts.list) ? document.fonts.list : [];
  for (const font of fonts) delete font.fPath;
  return document as unknown as AnimationDocument;
}

/**
 * Plays the animation. With `reverse`, it then plays backwards to its beginning. Shoppers who prefer reduced motion
 * only see its last frame.
 */
function startPlayback(
  animation: AnimationItem,
  { repeat, reverse }: PlaybackOptions,
  { onFinished }: PlaybackCallbacks,
): void {
  const lastFrame = animation.totalFrames - 1;
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    animation.goToAndStop(lastFrame, true);
    onFinished();
    return;
  }
  const playFrom = (frame: number, direction: 1 | -1) => {
    animation.setDirection(direction);
    animation.goToAndPlay(frame, true);
  };
  animation.addEventListener('complete', () => {
    const hasPlayedForwards = animation.playDirection === 1;
    if (hasPlayedForwards && reverse) {
      playFrom(lastFrame, -1);
    } else if (repeat) {
      // Without `reverse`, the player repeats the animation by itself from now on.
      animation.loop = !reverse;
      playFrom(0, 1);
    }
    if (hasPlayedForwards) onFinished();
  });
  animation.play();
}

const aspectRatioModes = new Map<Fill, string>([
  ['fill', 'xMidYMid slice'],
  ['stretch', 'none'],
]);

/**
 * Fits the animation into its frame. If the page sets no size for the frame, the frame gets the animation's own size.
 */
function fitIntoFrame(element: HTMLElement, { w, h }: AnimationDocument, fill: Fill): void {
  element.style.setProperty('--own-ratio', `${w} / ${h}`);
  element.style.setProperty('--own-width', `${w}px`);
  const svg = element.querySelector('svg');
  if (!svg) return;
  if (fill === 'tile') Object.assign(svg.style, { width: `${w}px`, height: `${h}px` });
  if (fill === 'scaleDown') Object.assign(svg.style, { maxWidth: `${w}px`, maxHeight: `${h}px` });
  if (fill === 'fitWidth') svg.style.height = 'auto';
  if (fill === 'fitHeight') svg.style.width = 'auto';
}
