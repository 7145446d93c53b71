import { type ReactNode, useState } from 'react';
import { buildUrlIfBundledAssetPath } from '../../design/buildUrlIfBundledAssetPath';
import { cssClass } from '../../design/cssClass';
import { MapsPinStyle } from '../../design/styles/maps';
import { useStyle, useThemeMode } from '../../design/ThemeScope';
import type { Self } from '../../engine/nodes/component';
import { ariaImageAttributes } from '../ariaRole';
import { Icon } from '../pictures/Icon';
import { quoteUrlWithoutQuery } from '../pictures/pictureUrl';
import { useReportDocumentError } from '../useReportDocumentError';
import css from './MapPin.module.css';
import type { Pin } from './parseGeoJson';

interface Props {
  readonly pin: Pin;
  readonly self: Self;
  readonly testId: string | undefined;
}

/** A pin on a map: an image from the document, or a drop-shaped marker with an icon. */
export function MapPin({ pin, self, testId }: Props): ReactNode {
  const { asset, semanticLabel } = pin;
  const [missingUrl, setMissingUrl] = useState<string>();
  const url = asset && buildUrlIfBundledAssetPath(asset.path, asset.packageName);
  const imageUrl = url === missingUrl ? undefined : url;
  useReportDocumentError(
    self,
    asset && !imageUrl ? `There is no picture ${quoteUrlWithoutQuery(asset.path)} for a pin.` : undefined,
  );
  const className = `${css.pin} ${useThemeMode() === 'dark' ? css.dark : ''}`;
  if (!imageUrl) return <DropPin pin={pin} className={className} testId={testId} />;
  return (
    <img
      className={className}
      // The size is an inline style, because the map library's styles for images would override a class.
      style={{ width: asset?.width, height: asset?.height }}
      src={imageUrl}
      alt={semanticLabel ?? ''}
      data-testid={testId}
      onError={() => setMissingUrl(imageUrl)}
    />
  );
}

interface DropPinProps extends Pick<Props, 'pin' | 'testId'> {
  readonly className: string;
}

function DropPin({ pin, className, testId }: DropPinProps): ReactNode {
  const { styleOverrides: overrides, semanticLabel } = pin;
  const style = useStyle(MapsPinStyle);
  const scale = Math.min(
    (overrides?.markerWidth ?? style.markerWidth) / style.markerWidth,
    (overrides?.markerHeight ?? style.markerHeight) / style.markerHeight,
  );
  const icon = overrides?.iconName ?? style.iconName;
  const dropClass = cssClass({
    ...calculateDropPinMeasures(style.outerCircleSize * scale),
    '--shapes': pinMaskImages,
    '--pin': overrides?.pinColor ?? style.pinColor,
    '--inside': overrides?.innerCircleColor ?? style.innerCircleColor,
    color: overrides?.iconColor ?? style.iconColor,
  });
  return (
    <span
      {...ariaImageAttributes(semanticLabel)}
      className={`${className} ${css.drop} ${dropClass}`}
      data-testid={testId}
    >
      <span className={css.disc}>
        <Icon name={icon} family={overrides?.iconFontFamily ?? style.iconFontFamily} size={style.iconSize} />
      </span>
    </span>
  );
}

/**
 * Returns the dimensions of a drop-shaped map pin, in pixels. The pin is a circle with a smaller disc for the icon, and
 * a pointer that begins inside the circle and ends below it. The factors are the proportions of the images
 * "pin_circle.svg" and "pin_triangle.svg".
 */
function calculateDropPinMeasures(circleSize: number) {
  const discSize = Math.round(0.63 * circleSize);
  const pointerTop = Math.round(0.638 * circleSize);
  // The style sheet makes the pointer as high as the disc.
  const pointerHeight = discSize;
  return {
    '--circle': circleSize,
    '--disc': discSize,
    '--pointer-left': Math.round(0.03945 * circleSize),
    '--pointer-top': pointerTop,
    '--height': pointerTop + pointerHeight,
  };
}

const pinMaskImages = ['circle', 'triangle']
  .map((name) => `url("${buildUrlIfBundledAssetPath(`assets/pin_${name}.svg`, 'trelliq_core')}")`)
  .join();
