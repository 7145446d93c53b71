import { type ReactNode, use, useCallback, useEffect, useEffectEvent, useState } from 'react';
import { buildUrlIfBundledAssetPath } from '../../design/buildUrlIfBundledAssetPath';
import { cssClass } from '../../design/cssClass';
import type { imageFill } from '../../design/enumerations';
import { ImageStyle, NoImagePlaceHolderStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { PictureQueueContext } from '../../engine/pages/pictureQueue';
import { runAsAutomaticAction } from '../../engine/state/causeChain';
import { deleteCachedPicture } from '../../platform/pictureCache';
import css from './Picture.module.css';
import { addSize, type PictureSource, quoteUrlWithoutQuery, resolvePictureSource, type Size } from './pictureUrl';

interface PictureProps {
  /**
   * A web address, a path on the app's own host, "assets/..." or "base64;...". Any other URL is refused and reported.
   */
  readonly path: string;
  /** For a picture that is part of the app: the package that contains the picture. */
  readonly package?: string | undefined;
  /** How the picture fills its frame. Default: "fit", which shows all of it. */
  readonly fill?: (typeof imageFill.names)[number] | undefined;
  /** In pixels. Default: all the available width. */
  readonly width?: number | undefined;
  /** In pixels. Default: the available height if it is limited, otherwise the width. */
  readonly height?: number | undefined;
  /** Width divided by height. If it is set, `height` is ignored. */
  readonly ratio?: number | undefined;
  /** The text for screen readers. Without a label, screen readers skip the picture. */
  readonly label?: string | undefined;
  /** Replaces a picture that can't be loaded. Default: the theme's placeholder. */
  readonly fallback?: ReactNode;
  /** Called when the picture has loaded, or if it can't be loaded. */
  readonly onFinished?: (() => void) | undefined;
  /** The fade-in times in milliseconds, for pictures from the network and for those that are part of the app. */
  readonly styleOverrides?:
    | Partial<Pick<ImageStyle, 'animatedOpacityDurationMs' | 'assetAnimatedOpacityDurationMs'>>
    | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

/** Draws a picture. Its frame has the final size before the picture has loaded, so that nothing moves afterwards. */
export function Picture(props: PictureProps): ReactNode {
  const { path, width, ratio, fill = 'fit', label, className = '', onFinished } = props;
  const style = useStyle(ImageStyle);
  const [failedPath, setFailedPath] = useState<string>();
  const source = resolvePictureSource(path, props.package);
  const loadingRef = usePictureLoadingRef(source, props);

  const fadeInKey = source?.isRemote ? 'animatedOpacityDurationMs' : 'assetAnimatedOpacityDurationMs';
  const fadeIn = props.styleOverrides?.[fadeInKey] ?? style[fadeInKey];
  const fit = style[fitStyles[fill]];
  const frameClass = cssClass({
    width,
    minWidth: width === undefined ? 0 : undefined,
    height: frameHeight(props),
    aspectRatio: ratio,
    objectFit: objectFits[fit],
    '--fade-in': `${fadeIn}ms`,
  });
  const sharedProps = {
    className: `${css.picture} ${ratio === undefined ? '' : css.shaped} ${frameClass} ${className}`,
    'data-testid': props.testId,
    'aria-label': label,
  };
  if (!source || failedPath === path) {
    const problem = source ? "can't be loaded" : 'has an address that is not allowed';
    return <PicturePlaceholder key={path} {...props} elementProps={sharedProps} problem={problem} />;
  }
  return (
    <img
      key={path}
      {...sharedProps}
      // The label is in `aria-label` and not in `alt`, because browsers build an additional box for a text in `alt`,
      // which makes drawing much slower.
      alt={label ? undefined : ''}
      ref={loadingRef}
      data-state={!source.isRemote && fadeIn ? 'loaded' : undefined}
      onLoad={({ currentTarget }) => {
        if (width === undefined && ratio === undefined) fixZeroWidth(currentTarget);
        if (fit === 'fitWidth' || fit === 'fitHeight') fitToSide(currentTarget, fit);
        runAsAutomaticAction(() => onFinished?.());
      }}
      onError={({ currentTarget }) => {
        void deleteCachedPicture(currentTarget.src);
        setFailedPath(path);
      }}
    />
  );
}

/** Returns the CSS height of a picture's frame. With a `ratio`, the height depends on the width. */
function frameHeight({ width, height, ratio }: PictureProps) {
  if (ratio === undefined) return height;
  return width === undefined ? 'calc(var(--by-height) * var(--shape-height))' : 'auto';
}

/**
 * Returns a `ref` that starts loading the picture. Pictures from the network wait in a queue, and are requested in the
 * size in which they are drawn.
 */
function usePictureLoadingRef({ url, isRemote }: Partial<PictureSource> = {}, { height, ratio }: PictureProps) {
  const queue = use(PictureQueueContext);
  const isHeightGiven = height !== undefined || ratio !== undefined;
  return useCallback(
    (picture: HTMLImageElement | null) => {
      if (!picture || !url) return;
      if (!isRemote) {
        // Set `src` here and not as a React property: React would set the property again after mounting, and the
        // browser would load the picture twice.
        picture.src = url;
        return;
      }
      const createUrlWithSize = ({ width, height }: Size) => {
        // If the document sets no height, the frame is usually a square. Its height then says nothing about the
        // picture's proportions, so only the width is requested.
        const isDefaultSquare = !isHeightGiven && width === height;
        return addSize(url, { width, height: isDefaultSquare ? undefined : height });
      };
      return queue.queueWhenNearScreen(picture, createUrlWithSize);
    },
    [queue, url, isRemote, isHeightGiven],
  );
}

interface PicturePlaceholderProps extends PictureProps {
  readonly elementProps: { readonly className: string };
  /** The reason why the picture can't be shown, for a report. */
  readonly problem: string;
}

/**
 * Shown instead of a picture that can't be shown. Draws nothing if the picture has no URL, because the page's state may
 * still provide the URL.
 */
function PicturePlaceholder({ elementProps, problem, ...picture }: PicturePlaceholderProps): ReactNode {
  const { path, fallback, label } = picture;
  const style = useStyle(NoImagePlaceHolderStyle);
  useReportFailure(picture, problem);
  if (!path) return null;
  if (fallback !== undefined) return fallback;
  const url = buildUrlIfBundledAssetPath(style.defaultImage, style.package);
  const placeholder = cssClass({ backgroundImage: url && `url("${url}")` });
  return (
    <span
      {...elementProps}
      role={label && 'img'}
      className={`${elementProps.className} ${css.missing} ${placeholder}`}
    />
  );
}

/** Reports once that a picture can't be shown. Also calls `onFinished`, because nothing more will load. */
function useReportFailure({ path, testId, onFinished }: PictureProps, problem: string): void {
  const scope = use(NodeScopeContext);
  const handleFailure = useEffectEvent(() => {
    const error = new Error(`The picture ${quoteUrlWithoutQuery(path)} ${problem}.`);
    if (path) scope?.report({ type: 'image', key: testId, error });
    runAsAutomaticAction(() => onFinished?.());
  });
  useEffect(() => handleFailure(), []);
}

/**
 * If an SVG has no width of its own, gives it the natural width that the browser reports. Otherwise, the SVG would be 0
 * pixels wide in a container that shrinks to fit its content.
 */
function fixZeroWidth(picture: HTMLImageElement): void {
  if (getComputedStyle(picture).width === '0px') picture.style.width = `${picture.naturalWidth}px`;
}

/**
 * Makes the picture as wide as its frame, or as high. `object-fit` has no value for this, so the shape of the picture
 * decides between "contain" and "cover".
 */
function fitToSide(picture: HTMLImageElement, side: 'fitWidth' | 'fitHeight'): void {
  const { naturalWidth, naturalHeight, clientWidth, clientHeight } = picture;
  const isWiderThanFrame = naturalWidth * clientHeight > naturalHeight * clientWidth;
  picture.style.objectFit = isWiderThanFrame === (side === 'fitWidth') ? 'contain' : 'cover';
}

const fitStyles = {
  fill: 'imageFill',
  fit: 'imageFit',
  stretch: 'imageStretch',
  tile: 'imageTile',
  fitHeight: 'imageFitHeight',
  fitWidth: 'imageFitWidth',
  scaleDown: 'imageScaleDown',
} as const;

/** The CSS `object-fit` value for each image fit that a theme can contain. */
export const objectFits = {
  fill: 'fill',
  contain: 'contain',
  cover: 'cover',
  none: 'none',
  scaleDown: 'scale-down',
  fitWidth: 'contain',
  fitHeight: 'contain',
} as const;
