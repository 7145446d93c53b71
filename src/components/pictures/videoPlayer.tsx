import { type ReactNode, useEffect, useRef, useState, type VideoHTMLAttributes } from 'react';
import { cssClass } from '../../design/cssClass';
import { getIconLabel } from '../../design/icons';
import { VideoPlayerStyle } from '../../design/styles/media';
import { ThemeModeOverride, useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { appText } from '../../platform/texts/appText';
import { boolean, required, text } from '../../records/codecs';
import { type RecordOf, record } from '../../records/record';
import { LoadingDots } from '../buttons/LoadingDots';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { alignmentToFractions } from '../layout/align';
import { toCssGradient } from '../layout/gradient';
import safe from '../layout/safeArea.module.css';
import { observeVisibility } from '../observeVisibility';
import { Text } from '../text/Text';
import { Icon } from './Icon';
import { Picture } from './Picture';
import { quoteUrlWithoutQuery, resolvePictureSource } from './pictureUrl';
import css from './videoPlayer.module.css';

const VideoPlayerDefinition = record('VideoPlayerDefinition', {
  ...header,
  /** The URL of the video. */
  video: required(bound.text()),
  /** The URL of an image to show before the video starts and after it has ended. */
  cover: bound.text(),
  /** Shows a button that closes the page of the video. */
  showCloseButton: bound.boolean(false),
  /** Shows a full-screen button. */
  showExpandButton: bound.boolean(false),
  /** The action that runs when the full-screen button is tapped, instead of switching to full screen. */
  onTapExpand: action(),
});

const VideoPlayerLegacyProperties = record('VideoPlayerLegacyProperties', {
  video: required(text()),
  cover: text(),
  showCloseButton: boolean(false),
  showExpandButton: boolean(false),
  onTapExpand: action(),
});

type Properties = Resolved<RecordOf<typeof VideoPlayerDefinition>>;

interface VideoProps {
  readonly properties: Properties;
  readonly self: Self;
}

/** A video with its own buttons for playing, full screen and closing. */
export const videoPlayer = component(
  VideoPlayerDefinition,
  (properties, self) => <VideoWithControls key={properties.video} properties={properties} self={self} />,
  { older: { record: VideoPlayerLegacyProperties } },
);

/**
 * A video that has ended or hasn't started is also "paused". "waiting" means that the video will play as soon as enough
 * data has loaded.
 */
type PlaybackState = 'paused' | 'waiting' | 'playing' | 'failed';

function isPlayingOrWaiting(state: PlaybackState): boolean {
  return state === 'playing' || state === 'waiting';
}

function VideoWithControls({ properties, self }: VideoProps): ReactNode {
  const { video: url, cover } = properties;
  const frame = useRef<HTMLDivElement>(null);
  const video = useRef<HTMLVideoElement>(null);
  const { state, isCovered, handlers } = useVideoPlayback(useReportFirstFailure(url, self));
  const isRunning = isPlayingOrWaiting(state);
  useEffect(() => (isRunning ? pauseAutomatically(video.current) : undefined), [isRunning]);
  return (
    <div
      {...self.root}
      ref={frame}
      className={css.player}
      onClickCapture={(event) => {
        // Only the first tap of a double tap counts. The second one would pause the video again.
        if (event.detail > 1) event.stopPropagation();
      }}
    >
      <video
        ref={video}
        className={css.film}
        src={url ? (resolveVideoUrl(url) ?? unplayableUrl) : undefined}
        preload="metadata"
        playsInline
        {...handlers}
      />
      {cover && isCovered && <Picture path={cover} fill="fill" fallback={null} className={css.cover} />}
      {/* A video looks the same in dark mode, so the buttons on it keep the colours of the light theme. */}
      <ThemeModeOverride mode="light">
        <GradientBand />
        <PlayButton self={self} state={state} onPress={() => togglePlay(video.current, state)} />
        <CornerButtons properties={properties} self={self} isRunning={isRunning} frame={frame} />
      </ThemeModeOverride>
    </div>
  );
}

/** Returns a function that reports that the video can't be played. Only its first call sends a report. */
function useReportFirstFailure(url: string, self: Self): () => void {
  const scope = useNodeScope();
  const isReported = useRef(false);
  return () => {
    if (isReported.current) return;
    isReported.current = true;
    const error = new Error(`The video ${quoteUrlWithoutQuery(url)} can't be played.`);
    scope.report({ type: 'videoPlayer', key: self.root['data-testid'], error });
  };
}

/** Returns the state of a video, and the event handlers for the `<video>` that keep this state up to date. */
function useVideoPlayback(onFailure: () => void) {
  const [state, setState] = useState<PlaybackState>('paused');
  /** Whether the cover image is shown: before the video starts, and after it has ended. */
  const [isCovered, setIsCovered] = useState(true);
  const handlers: VideoHTMLAttributes<HTMLVideoElement> = {
    onPlay: () => setState('waiting'),
    onWaiting: () => setState('waiting'),
    onPlaying() {
      setState('playing');
      setIsCovered(false);
    },
    onPause: ({ currentTarget: { error } }) => setState(error ? 'failed' : 'paused'),
    // An empty video ends at once, with a duration of 0. Its cover image is then removed.
    onEnded: ({ currentTarget: { duration } }) => setIsCovered(duration > 0),
    onError() {
      setState('failed');
      onFailure();
    },
  };
  return { state, isCovered, handlers };
}

/** Plays or pauses the video. After an error, the video is loaded again. */
function togglePlay(video: HTMLVideoElement | null, state: PlaybackState): void {
  if (isPlayingOrWaiting(state)) {
    video?.pause();
    return;
  }
  if (state === 'failed') video?.load();
  // Errors are ignored here, because the `onError` handler of the `<video>` is called, too.
  video?.play().catch(() => {});
}

/** Darkens a part of the video, so that the buttons on it are visible. */
function GradientBand(): ReactNode {
  const style = useStyle(VideoPlayerStyle);
  const [, vertical] = alignmentToFractions(style.boxGradientAlign);
  const gradientClass = cssClass({
    height: style.boxGradientHeight,
    top: `calc(${vertical} * (100% - ${style.boxGradientHeight}px))`,
    backgroundImage: toCssGradient({
      colors: [style.gradientFirstColor, style.gradientSecondColor],
      begin: style.beginGradientAlignment,
      end: style.endGradientAlignment,
    }),
  });
  return <div className={`${css.band} ${gradientClass}`} />;
}

interface PlayButtonProps {
  readonly self: Self;
  readonly state: PlaybackState;
  readonly onPress: () => void;
}

/** The button that covers the whole video. It plays or pauses the video, or tries again after an error. */
function PlayButton({ self, state, onPress }: PlayButtonProps): ReactNode {
  const style = useStyle(VideoPlayerStyle);
  const nextAction = isPlayingOrWaiting(state) ? 'pause' : 'play';
  const hasFailed = state === 'failed';
  return (
    <UnstyledButton
      className={css.whole}
      label={hasFailed ? appText('offlineRetryButton') : nextAction}
      onPress={onPress}
      testId={self.partName(nextAction)}
    >
      {hasFailed ? (
        <span className={css.failure} role="alert">
          <Icon name="alert_circle" />
          <Text color="qx-color-neutral-0" fontWeight="qx-font-weight-semibold">
            {appText('offlineRetryButton')}
          </Text>
        </span>
      ) : (
        <span className={`${css.play} ${playButtonClass(style, isPlayingOrWaiting(state))}`}>
          <Icon name={style.playIcon} color={style.playIconColor} testId={self.partName('icon')} />
        </span>
      )}
      {state === 'waiting' && <LoadingDots scheme="onDark" className={css.waiting} />}
    </UnstyledButton>
  );
}

interface CornerButtonsProps extends VideoProps {
  readonly isRunning: boolean;
  readonly frame: { readonly current: HTMLElement | null };
}

/** The buttons for full screen and for closing the page. */
function CornerButtons({ properties, self, isRunning, frame }: CornerButtonsProps): ReactNode {
  const { layer } = useNodeScope();
  const style = useStyle(VideoPlayerStyle);
  const expand = () => {
    if (properties.onTapExpand) properties.onTapExpand();
    else void toggleFullScreen(frame.current);
  };
  return (
    <div className={`${css.corner} ${safe.top} ${safe.right}`}>
      {properties.showExpandButton && (
        <UnstyledButton
          className={`${css.expand} ${expandButtonClass(style, isRunning)}`}
          label={getIconLabel(style.expandIcon)}
          onPress={expand}
          testId={self.partName('expand')}
        >
          <Icon name={style.expandIcon} color={style.expandButtonColor} />
        </UnstyledButton>
      )}
      {properties.showCloseButton && (
        <UnstyledButton
          className={`${css.close} ${closeButtonClass(style, isRunning)}`}
          label={appText('dismiss')}
          onPress={layer.close}
          testId={self.partName('back')}
        >
          <Icon name={style.closeIcon} color={style.closeIconColor} />
        </UnstyledButton>
      )}
    </div>
  );
}

function closeButtonClass(style: VideoPlayerStyle, isRunning: boolean): string {
  const opacity = isRunning ? style.playingCloseOpacity : style.pausedCloseOpacity || style.playingCloseOpacity;
  return cssClass({
    ...fadeStyle(opacity, style.closeAnimatedDuration),
    marginTop: style.closeButtonTopPosition,
    marginRight: style.closeButtonRightPosition,
  });
}

function playButtonClass(style: VideoPlayerStyle, isRunning: boolean): string {
  return cssClass({
    ...fadeStyle(
      isRunning ? style.playingPlayButtonOpacity : style.pausedPlayButtonOpacity,
      style.playAnimatedDuration,
    ),
    width: style.playButtonWidth,
    height: style.playButtonHeight,
    paddingLeft: style.leftPlayButtonPadding,
    borderRadius: style.playButtonShape === 'circle' ? '50%' : undefined,
    // In spite of its name, this colour of the theme fills the whole button.
    background: style.playBorderIconColor,
  });
}

function expandButtonClass(style: VideoPlayerStyle, isRunning: boolean): string {
  return cssClass({
    ...fadeStyle(
      isRunning ? style.playingExpandButtonOpacity : style.pausedExpandButtonOpacity,
      style.expandAnimatedDuration,
    ),
    marginTop: style.expandButtonTopPosition,
    marginRight: style.expandButtonRightPosition,
    width: style.expandButtonWidth,
    height: style.expandButtonHeight,
    borderRadius: style.expandButtonborderRadius,
    // In spite of its name, this colour of the theme fills the whole button.
    background: style.expandButtonBorderColor,
  });
}

/**
 * Returns styles that fade a button to the given opacity. A button with the opacity 0 is also hidden, so that it can't
 * be tapped.
 */
function fadeStyle(opacity: number, durationMs: number) {
  return {
    opacity: String(opacity),
    visibility: opacity > 0 ? undefined : 'hidden',
    transition: `opacity ${durationMs}ms linear, visibility ${durationMs}ms`,
  } as const;
}

/** Pauses the video when the app or the video is no longer visible, or when another video starts. */
function pauseAutomatically(video: HTMLVideoElement | null): () => void {
  const pauseIfAppIsHidden = () => {
    if (document.hidden) video?.pause();
  };
  const pauseIfOtherVideoPlays = ({ target }: Event) => {
    if (target !== video) video?.pause();
  };
  document.addEventListener('visibilitychange', pauseIfAppIsHidden);
  document.addEventListener('play', pauseIfOtherVideoPlays, { capture: true });
  const stopObserving = observeVisibility(video, 0, (isVisible) => isVisible || video?.pause());
  return () => {
    document.removeEventListener('visibilitychange', pauseIfAppIsHidden);
    document.removeEventListener('play', pauseIfOtherVideoPlays, { capture: true });
    stopObserving?.();
  };
}

function toggleFullScreen(frame: HTMLElement | null): Promise<void> | undefined {
  return document.fullscreenElement ? document.exitFullscreen() : frame?.requestFullscreen();
}

/** A URL that no browser can play, so that the video fires an `error` event. */
const unplayableUrl = 'data:,';

/** Videos can have the same kinds of URLs as pictures, except for embedded data. */
function resolveVideoUrl(url: string): string | undefined {
  return url.startsWith('base64;') ? undefined : resolvePictureSource(url)?.url;
}
