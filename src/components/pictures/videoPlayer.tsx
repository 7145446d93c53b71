import { type ReactNode, useEffect, useRef, useState } from 'react';
import { spokenName } from '../../design/icons';
import { look } from '../../design/look';
import { VideoPlayerStyle } from '../../design/styles/media';
import { ModeScope, useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Settled } from '../../engine/nodes/resolveProperties';
import { appText } from '../../platform/texts/appText';
import { boolean, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { LoadingDots } from '../buttons/LoadingDots';
import { Pressable } from '../buttons/Pressable';
import { pointOf } from '../layout/align';
import { gradientImage } from '../layout/gradient';
import safe from '../layout/safeArea.module.css';
import { Text } from '../text/Text';
import { watchVisibility } from '../watchVisibility';
import { Icon } from './Icon';
import { Picture } from './Picture';
import { pictureSource, shortly } from './pictureAddress';
import css from './videoPlayer.module.css';

const VideoPlayerDefinition = record('VideoPlayerDefinition', {
  ...header,
  /** The URL of the video. */
  video: required(bound.text()),
  /** The URL of an image to show before the video starts and after it has ended. */
  cover: bound.text(),
  /** Shows a button that closes the page of the video. */
  showCloseButton: bound.truth(false),
  /** Shows a button for the full screen. */
  showExpandButton: bound.truth(false),
  /** The action that runs on a tap on the button for the full screen. The video then stays as it is. */
  onTapExpand: action(),
});

const VideoPlayerLegacyProperties = record('VideoPlayerLegacyProperties', {
  video: required(text()),
  cover: text(),
  showCloseButton: boolean(false),
  showExpandButton: boolean(false),
  onTapExpand: action(),
});

type Properties = Settled<RecordOf<typeof VideoPlayerDefinition>>;

interface FilmProps {
  readonly film: Properties;
  readonly self: Self;
}

/** A film in the page, with its controls over it. */
export const videoPlayer = component(
  VideoPlayerDefinition,
  (film, self) => <Film key={film.video} film={film} self={self} />,
  { older: { record: VideoPlayerLegacyProperties } },
);

/** "waiting" is a film that plays as soon as more of it has come. */
type State = 'resting' | 'waiting' | 'playing' | 'failed';

function Film({ film, self }: FilmProps): ReactNode {
  const { video: address, cover } = film;
  const scope = useNodeScope();
  const frame = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const [state, setState] = useState<State>('resting');
  const [isCovered, setIsCovered] = useState(true);
  const hasFailed = useRef(false);
  const runs = state === 'playing' || state === 'waiting';

  useEffect(() => (runs ? pauseUnheard(video.current) : undefined), [runs]);

  const press = () => {
    if (runs) return video.current?.pause();
    if (state === 'failed') video.current?.load();
    // What keeps it from playing is an event of the film's, too.
    video.current?.play().catch(() => {});
  };
  const fail = () => {
    setState('failed');
    if (hasFailed.current) return;
    hasFailed.current = true;
    const error = new Error(`The video ${shortly(address)} can't be played.`);
    scope.report({ type: 'videoPlayer', key: self.root['data-testid'], error });
  };

  return (
    <div
      {...self.root}
      ref={frame}
      className={css.player}
      onClickCapture={(event) => {
        // Taps in a row are all meant to start it.
        if (event.detail > 1) event.stopPropagation();
      }}
    >
      {/* biome-ignore lint/a11y/useMediaCaption: documents give a film and no texts for it */}
      <video
        ref={video}
        className={css.film}
        src={address ? (filmUrl(address) ?? refused) : undefined}
        preload="metadata"
        playsInline
        onPlay={() => setState('waiting')}
        onWaiting={() => setState('waiting')}
        onPlaying={() => {
          setState('playing');
          setIsCovered(false);
        }}
        onPause={({ currentTarget: { error } }) => setState(error ? 'failed' : 'resting')}
        onEnded={({ currentTarget: { duration } }) => setIsCovered(duration > 0)}
        onError={fail}
      />
      {cover && isCovered && <Picture path={cover} fill="fill" fallback={null} className={css.cover} />}
      {/* A film doesn't follow the theme, and neither does what has to be seen on it. */}
      <ModeScope mode="light">
        <Controls film={film} self={self} state={state} onPress={press} frame={frame} />
      </ModeScope>
    </div>
  );
}

interface ControlsProps extends FilmProps {
  readonly state: State;
  /** A tap anywhere on the film */
  readonly onPress: () => void;
  readonly frame: { readonly current: HTMLElement | null };
}

function Controls({ film, self, state, onPress, frame }: ControlsProps): ReactNode {
  const { layer } = useNodeScope();
  const style = useStyle(VideoPlayerStyle);
  const runs = state === 'playing' || state === 'waiting';
  const closeOpacity = runs ? style.playingCloseOpacity : style.pausedCloseOpacity || style.playingCloseOpacity;
  return (
    <>
      <div className={`${css.band} ${bandLook(style)}`} />
      <Pressable
        className={css.whole}
        label={state === 'failed' ? appText('offlineRetryButton') : runs ? 'pause' : 'play'}
        onPress={onPress}
        testId={self.part(runs ? 'pause' : 'play')}
      >
        {state === 'failed' ? (
          <span className={css.failure} role="alert">
            <Icon name="alert_circle" />
            <Text color="qx-color-neutral-0" fontWeight="qx-font-weight-semibold">
              {appText('offlineRetryButton')}
            </Text>
          </span>
        ) : (
          <span className={`${css.play} ${playLook(style, runs)}`}>
            <Icon name={style.playIcon} color={style.playIconColor} testId={self.part('icon')} />
          </span>
        )}
        {state === 'waiting' && <LoadingDots scheme="onDark" className={css.waiting} />}
      </Pressable>
      <div className={`${css.corner} ${safe.top} ${safe.right}`}>
        {film.showExpandButton && (
          <Pressable
            className={`${css.expand} ${expandLook(style, runs)}`}
            label={spokenName(style.expandIcon)}
            onPress={() => (film.onTapExpand ? film.onTapExpand() : void toggleFullScreen(frame.current))}
            testId={self.part('expand')}
          >
            <Icon name={style.expandIcon} color={style.expandButtonColor} />
          </Pressable>
        )}
        {film.showCloseButton && (
          <Pressable
            className={`${css.close} ${look({
              ...fade(closeOpacity, style.closeAnimatedDuration),
              marginTop: style.closeButtonTopPosition,
              marginRight: style.closeButtonRightPosition,
            })}`}
            label={appText('dismiss')}
            onPress={layer.close}
            testId={self.part('back')}
          >
            <Icon name={style.closeIcon} color={style.closeIconColor} />
          </Pressable>
        )}
      </div>
    </>
  );
}

function playLook(style: VideoPlayerStyle, runs: boolean): string {
  return look({
    ...fade(runs ? style.playingPlayButtonOpacity : style.pausedPlayButtonOpacity, style.playAnimatedDuration),
    width: style.playButtonWidth,
    height: style.playButtonHeight,
    paddingLeft: style.leftPlayButtonPadding,
    borderRadius: style.playButtonShape === 'circle' ? '50%' : undefined,
    background: style.playBorderIconColor,
  });
}

function expandLook(style: VideoPlayerStyle, runs: boolean): string {
  return look({
    ...fade(runs ? style.playingExpandButtonOpacity : style.pausedExpandButtonOpacity, style.expandAnimatedDuration),
    marginTop: style.expandButtonTopPosition,
    marginRight: style.expandButtonRightPosition,
    width: style.expandButtonWidth,
    height: style.expandButtonHeight,
    borderRadius: style.expandButtonborderRadius,
    background: style.expandButtonBorderColor,
  });
}

/** Keeps the picture's edge dark where controls and captions lie. */
function bandLook(style: VideoPlayerStyle): string {
  const [, vertical] = pointOf(style.boxGradientAlign);
  return look({
    height: style.boxGradientHeight,
    top: `calc(${vertical} * (100% - ${style.boxGradientHeight}px))`,
    backgroundImage: gradientImage({
      colors: [style.gradientFirstColor, style.gradientSecondColor],
      begin: style.beginGradientAlignment,
      end: style.endGradientAlignment,
    }),
  });
}

/** What can't be seen can't be pressed. */
function fade(opacity: number, milliseconds: number) {
  return {
    opacity: String(opacity),
    visibility: opacity > 0 ? undefined : 'hidden',
    transition: `opacity ${milliseconds}ms linear, visibility ${milliseconds}ms`,
  } as const;
}

/**
 * Nobody listens to a film on a page below another one, out of sight, or in an app that lies in the background, nor to two
 * films at once.
 */
function pauseUnheard(video: HTMLVideoElement | null): () => void {
  const look = () => {
    if (document.hidden) video?.pause();
  };
  const giveWay = ({ target }: Event) => {
    if (target !== video) video?.pause();
  };
  document.addEventListener('visibilitychange', look);
  document.addEventListener('play', giveWay, { capture: true });
  const end = watchVisibility(video, 0, (isSeen) => isSeen || video?.pause());
  return () => {
    document.removeEventListener('visibilitychange', look);
    document.removeEventListener('play', giveWay, { capture: true });
    end?.();
  };
}

function toggleFullScreen(frame: HTMLElement | null): Promise<void> | undefined {
  return document.fullscreenElement ? document.exitFullscreen() : frame?.requestFullscreen();
}

/** An address that no browser can play. */
const refused = 'data:,';

/** Films come from where pictures come from, but never in the text itself. */
function filmUrl(address: string): string | undefined {
  return address.startsWith('base64;') ? undefined : pictureSource(address)?.url;
}
