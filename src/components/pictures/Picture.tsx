import { type ReactNode, use, useCallback, useEffect, useEffectEvent, useState } from 'react';
import { bundledAssetUrl } from '../../design/bundledAssetUrl';
import { cssClass } from '../../design/cssClass';
import type { imageFill } from '../../design/enumerations';
import { ImageStyle, NoImagePlaceHolderStyle } from '../../design/styles/pictures';
import { useStyle } from '../../design/ThemeScope';
import { NodeScopeContext } from '../../engine/nodes/nodeScope';
import { PictureQueueContext } from '../../engine/pages/pictureQueue';
import { runAsAutomaticAction } from '../../engine/state/causeChain';
import { deleteCachedPicture } from '../../platform/pictureCache';
import css from './Picture.module.css';
import { addSizeUnlessPresent, type PictureSource, quoteUrlWithoutQuery, resolvePictureSource } from './pictureUrl';

interface PictureProps {
  /** "https://...", "/api/...", "assets/..." or "base64;...". Anything else is refused and reported. */
  readonly path: string;
  /** The package of a bundled picture. */
  readonly package?: string | undefined;
  /** How the picture fills its frame; whole and centred ("fit") when not given. */
  readonly fill?: (typeof imageFill.names)[number] | undefined;
  /** All the width there is when not given. */
  readonly width?: number | undefined;
  /** The height that the place gives when not given, or as high as wide where it gives none. */
  readonly height?: number | undefined;
  /** Width divided by height; counts more than a height. */
  readonly ratio?: number | undefined;
  /** Read out to those who can't see it; a picture without label is decoration. */
  readonly label?: string | undefined;
  /** Stands in for a picture that can't be shown; the theme's placeholder when not given. */
  readonly fallback?: ReactNode;
  /** Runs when the picture has come or can't be shown. */
  readonly onFinished?: (() => void) | undefined;
  /** Milliseconds that a picture takes to appear: one from the network, and one that is here already. */
  readonly styleOverrides?:
    | Partial<Pick<ImageStyle, 'animatedOpacityDurationMs' | 'assetAnimatedOpacityDurationMs'>>
    | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

/** A picture in a frame that has its size from the start, so that nothing moves when the picture comes. */
export function Picture(props: PictureProps): ReactNode {
  const { path, width, height, ratio, fill = 'fit', label, className = '', onFinished } = props;
  const style = useStyle(ImageStyle);
  const [failed, setFailed] = useState<string>();
  const source = resolvePictureSource(path, props.package);
  const request = useQueuedLoading(source, props);

  const pace = source?.isRemote ? 'animatedOpacityDurationMs' : 'assetAnimatedOpacityDurationMs';
  const fadeIn = props.styleOverrides?.[pace] ?? style[pace];
  const fit = style[fitStyles[fill]];
  const frame = cssClass({
    width,
    minWidth: width === undefined ? 0 : undefined,
    height:
      ratio === undefined ? height : width === undefined ? 'calc(var(--by-height) * var(--shape-height))' : 'auto',
    aspectRatio: ratio,
    objectFit: objectFits[fit],
    '--fade-in': `${fadeIn}ms`,
  });
  const shared = {
    className: `${css.picture} ${ratio === undefined ? '' : css.shaped} ${frame} ${className}`,
    'data-testid': props.testId,
    'aria-label': label,
  };
  if (!source || failed === path)
    return <PicturePlaceholder key={path} {...props} element={shared} refused={!source} />;
  return (
    <img
      key={path}
      {...shared}
      // A text in "alt" would cost more than the rest of the element: the browser builds a box to show it in.
      alt={label ? undefined : ''}
      ref={request}
      data-state={!source.isRemote && fadeIn ? 'loaded' : undefined}
      onLoad={({ currentTarget }) => {
        if (width === undefined && ratio === undefined) setWidthIfZero(currentTarget);
        if (fit === 'fitWidth' || fit === 'fitHeight') fitToSide(currentTarget, fit);
        runAsAutomaticAction(() => onFinished?.());
      }}
      onError={({ currentTarget }) => {
        void deleteCachedPicture(currentTarget.src);
        setFailed(path);
      }}
    />
  );
}

/** Gives the element its address: that of a network picture when its turn comes, and in the size that it is drawn in. */
function useQueuedLoading({ url, isRemote }: Partial<PictureSource> = {}, { height, ratio }: PictureProps) {
  const queue = use(PictureQueueContext);
  return useCallback(
    (picture: HTMLImageElement | null) => {
      if (!picture || !url) return;
      if (isRemote) {
        return queue.add(picture, (box) => {
          // A frame that is square for want of a height doesn't limit the picture's own.
          const free = height === undefined && ratio === undefined && box.width === box.height;
          return addSizeUnlessPresent(url, { width: box.width, height: free ? undefined : box.height });
        });
      }
      // As a property it would be set twice, and the browser would load the picture twice.
      picture.src = url;
    },
    [queue, url, isRemote, height, ratio],
  );
}

interface PicturePlaceholderProps extends PictureProps {
  readonly element: { readonly className: string };
  readonly refused: boolean;
}

function PicturePlaceholder({
  path,
  refused,
  fallback,
  onFinished,
  label,
  testId,
  element,
}: PicturePlaceholderProps): ReactNode {
  const style = useStyle(NoImagePlaceHolderStyle);
  const scope = use(NodeScopeContext);
  const reportProblem = useEffectEvent(() => {
    // An empty address is one that the page's state doesn't know yet.
    const problem = refused ? 'has an address that is not allowed' : "can't be loaded";
    const error = new Error(`The picture ${quoteUrlWithoutQuery(path)} ${problem}.`);
    if (path) scope?.report({ type: 'image', key: testId, error });
    runAsAutomaticAction(() => onFinished?.());
  });
  useEffect(() => reportProblem(), []);
  if (!path) return null;
  if (fallback !== undefined) return fallback;
  const url = bundledAssetUrl(style.defaultImage, style.package);
  const placeholder = cssClass({ backgroundImage: url && `url("${url}")` });
  return <span {...element} role={label && 'img'} className={`${element.className} ${css.missing} ${placeholder}`} />;
}

/** A drawing may have a shape but no size, and would be nothing in a place that is as wide as its content. */
function setWidthIfZero(picture: HTMLImageElement): void {
  if (getComputedStyle(picture).width === '0px') picture.style.width = `${picture.naturalWidth}px`;
}

/** Style sheets have no word for a picture that fills one side of its frame, whatever becomes of the other. */
function fitToSide(picture: HTMLImageElement, side: 'fitWidth' | 'fitHeight'): void {
  const { naturalWidth, naturalHeight, clientWidth, clientHeight } = picture;
  const wider = naturalWidth * clientHeight > naturalHeight * clientWidth;
  picture.style.objectFit = wider === (side === 'fitWidth') ? 'contain' : 'cover';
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

/** How a picture fills its frame, in the words of style sheets. */
export const objectFits = {
  fill: 'fill',
  contain: 'contain',
  cover: 'cover',
  none: 'none',
  scaleDown: 'scale-down',
  fitWidth: 'contain',
  fitHeight: 'contain',
} as const;
