import type { AnimationItem } from 'lottie-web';
// The player that evaluates no expressions: documents come from anywhere, and must not bring code.
import player from 'lottie-web/build/player/lottie_light';
import type { imageFill } from '../../design/enumerations';
import { isMap } from '../../records/codecs';

interface Playing {
  /** False: the animation rests on its first frame. */
  readonly animate: boolean;
  readonly repeat: boolean;
  /** Back to the start, too. */
  readonly reverse: boolean;
  readonly fill: Fill;
}

interface Listener {
  readonly loaded: () => void;
  /** A frame can't be drawn. Told once. */
  readonly warning: (message: string) => void;
  /** The animation has come to its end. One that starts again and again tells it only the first time. */
  readonly finished: () => void;
}

type Fill = (typeof imageFill.names)[number];

/** Plays the animation document of an answer inside the element, until the signal. */
export async function playAnimation(
  element: HTMLElement,
  answer: Response,
  playing: Playing,
  tell: Listener,
  end: AbortSignal,
): Promise<void> {
  const document = await readDocument(answer);
  if (end.aborted) return;
  const item = player.loadAnimation({
    container: element,
    animationData: document,
    autoplay: false,
    loop: false,
    rendererSettings: { preserveAspectRatio: aspects.get(playing.fill) ?? 'xMidYMid meet' },
  });
  end.addEventListener('abort', () => item.destroy());
  if (!item.isLoaded) throw new Error("the player can't read it");
  fillFrame(element, document, playing.fill);
  const stop = item.addEventListener('error', (error: { nativeError?: unknown } | undefined) => {
    stop();
    tell.warning(String(error?.nativeError));
  });
  tell.loaded();
  if (playing.animate) play(item, playing, tell);
}

interface Document {
  readonly w: number;
  readonly h: number;
}

async function readDocument(answer: Response): Promise<Document> {
  if (!answer.ok) throw new Error(`the response has the status ${answer.status}`);
  // What the browser says about broken JSON quotes it.
  const document = await answer.json().catch(() => undefined);
  if (!isMap(document) || !Array.isArray(document.layers)) throw new Error('it is not a Lottie animation');
  // The player would add a font's address as a style sheet for the whole app.
  const fonts = isMap(document.fonts) && Array.isArray(document.fonts.list) ? document.fonts.list : [];
  for (const font of fonts) delete font.fPath;
  return document as unknown as Document;
}

function play(item: AnimationItem, { repeat, reverse }: Playing, tell: Listener): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
    item.goToAndStop(item.totalFrames - 1, true);
    tell.finished();
    return;
  }
  item.addEventListener('complete', () => {
    const atEnd = item.playDirection === 1;
    if (repeat || (atEnd && reverse)) {
      const back = atEnd && reverse;
      item.loop = !reverse;
      item.setDirection(back ? -1 : 1);
      item.goToAndPlay(back ? item.totalFrames - 1 : 0, true);
    }
    if (atEnd) tell.finished();
  });
  item.play();
}

const aspects = new Map<Fill, string>([
  ['fill', 'xMidYMid slice'],
  ['stretch', 'none'],
]);

/** The animation's own size counts where the document gives none. */
function fillFrame(element: HTMLElement, { w, h }: Document, fill: Fill): void {
  element.style.setProperty('--own-ratio', `${w} / ${h}`);
  element.style.setProperty('--own-width', `${w}px`);
  const drawing = element.querySelector('svg');
  if (!drawing) return;
  if (fill === 'tile') Object.assign(drawing.style, { width: `${w}px`, height: `${h}px` });
  if (fill === 'scaleDown') Object.assign(drawing.style, { maxWidth: `${w}px`, maxHeight: `${h}px` });
  if (fill === 'fitWidth') drawing.style.height = 'auto';
  if (fill === 'fitHeight') drawing.style.width = 'auto';
}
