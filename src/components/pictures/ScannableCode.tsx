import type { ReactNode } from 'react';
import { cssClass } from '../../design/cssClass';
import { ThemeModeOverride } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import type { Self } from '../../engine/nodes/component';
import { ariaRoleIfLabeled } from '../ariaRole';
import css from './ScannableCode.module.css';

interface ScannableCodeProps {
  readonly self: Self;
  readonly label: string | undefined;
  readonly color: ColorToken;
  readonly background?: ColorToken | undefined;
  /** The looks of its place. */
  readonly className: string;
  /** Width and height of the drawing, quiet zone included, in units of its path. */
  readonly size: readonly [width: number, height: number];
  readonly path: string;
  readonly children?: ReactNode;
}

/** A code for scanners. They need it dark on light, with a quiet zone around it, in a dark theme too. */
export function ScannableCode(props: ScannableCodeProps): ReactNode {
  const { self, label, color, background = 'qx-color-neutral-0', className, size, path, children } = props;
  return (
    <div {...self.root} {...ariaRoleIfLabeled(label, 'img')} className={`${css.place} ${className}`}>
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
