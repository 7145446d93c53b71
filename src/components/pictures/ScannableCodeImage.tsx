import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { ThemeModeOverride } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import type { Self } from '../../engine/nodes/component';
import { ariaAttributes } from '../ariaRole';
import css from './ScannableCodeImage.module.css';

interface ScannableCodeImageProps {
  readonly self: Self;
  readonly label: string | undefined;
  readonly color: ColorToken;
  readonly background?: ColorToken | undefined;
  /** The CSS class that sets the size of the drawn QR code or barcode. */
  readonly className: string;
  /**
   * The width and height of the QR code or barcode, including its empty margin, in the coordinates of the SVG `path`.
   */
  readonly size: readonly [width: number, height: number];
  readonly path: string;
  readonly children?: ReactNode;
}

/**
 * Draws a barcode or QR code. It has the colours of the light theme even in dark mode, because scanners need a dark
 * code on a light background.
 */
export function ScannableCodeImage(props: ScannableCodeImageProps): ReactNode {
  const { self, label, color, background = 'qx-color-neutral-0', className, size, path, children } = props;
  return (
    <div {...self.root} {...ariaAttributes(label, 'img')} className={`${css.place} ${className}`}>
      <ThemeModeOverride mode="light">
        <div className={`${css.code} ${cssClass({ '--ink': color, '--paper': background })}`}>
          <svg viewBox={`0 0 ${size.join(' ')}`} preserveAspectRatio="none" aria-hidden="true">
            <path d={path} />
          </svg>
          {children}
        </div>
      </ThemeModeOverride>
    </div>
  );
}
