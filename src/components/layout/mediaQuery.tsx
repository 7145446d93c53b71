import { createContext, type ReactNode, use, useLayoutEffect, useRef } from 'react';
import { phoneFontScale } from '../../design/fontScale';
import { readCssTokenValue } from '../../design/ThemeScope';
import { fontSize, lineHeight } from '../../design/tokens';
import { component, type Self } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { NodeView } from '../../engine/nodes/NodeView';
import { header } from '../../engine/nodes/node';
import { required } from '../../records/codecs';
import { record } from '../../records/record';
import { flexShareOrBoxClass } from './flex';
import css from './layout.module.css';

const MediaQueryDefinition = record('MediaQueryDefinition', {
  ...header,
  /** The smallest text size, even if the shopper has set a smaller one on the phone. 1 is the normal size. */
  minTextScaleFactor: bound.real(1),
  /**
   * The largest text size, even if the shopper has set a larger one on the phone. 1 is the normal size, 1.3 is 30%
   * larger.
   */
  maxTextScaleFactor: bound.real(1),
  child: required(bound.node()),
});

/** Limits how much the font size setting of the shopper's phone can enlarge or shrink the texts inside. */
export const mediaQuery = component(
  MediaQueryDefinition,
  ({ minTextScaleFactor: least, maxTextScaleFactor: most, child }, { root }) => (
    <LimitedFontScale minScale={least} maxScale={most} root={root} className={flexShareOrBoxClass(child)}>
      <NodeView node={child} />
    </LimitedFontScale>
  ),
);

interface LimitedFontScaleProps {
  readonly minScale?: number;
  readonly maxScale: number;
  readonly root?: Self['root'];
  readonly className?: string;
  readonly children: ReactNode;
}

/** Limits how much the font size setting of the shopper's phone can scale the texts inside. */
export function LimitedFontScale({
  minScale = 0,
  maxScale,
  root,
  className = css.box,
  children,
}: LimitedFontScaleProps) {
  const element = useRef<HTMLDivElement>(null);
  // Read the phone's font scale before anything is drawn. After drawing, the browser would have to calculate the styles
  // of the whole page first.
  const phoneScale = phoneFontScale();
  const surroundingScale = use(FontScaleContext) ?? phoneScale;
  const scale = Math.min(Math.max(surroundingScale, minScale), maxScale);
  useLayoutEffect(() => {
    if (!element.current) return;
    // Font sizes from design tokens are inherited, so they already include the surrounding scale. Font sizes in pixels
    // only include the scale of the phone.
    scaleFontSizes(element.current, { tokenFactor: scale / surroundingScale, pixelFactor: scale / phoneScale });
  }, [scale, surroundingScale, phoneScale]);
  return (
    <div {...root} ref={element} className={className}>
      <FontScaleContext value={scale}>{children}</FontScaleContext>
    </div>
  );
}

/**
 * The font scale that the nearest `LimitedFontScale` has set, where 1 is the normal size. Undefined outside of any
 * `LimitedFontScale`: the phone's font scale applies there.
 */
const FontScaleContext = createContext<number | undefined>(undefined);

/**
 * Scales all font sizes in an element. Font sizes from design tokens are multiplied by `tokenFactor`: each token gets a
 * new value. Font sizes that documents set in pixels are multiplied by `pixelFactor`, through the CSS variable
 * `--letters`.
 */
function scaleFontSizes(
  element: HTMLElement,
  { tokenFactor, pixelFactor }: { readonly tokenFactor: number; readonly pixelFactor: number },
): void {
  // Remove the scaling from the previous call first. Otherwise, `readCssTokenValue` would return font sizes that are
  // already scaled.
  element.removeAttribute('style');
  if (tokenFactor === 1) return;
  element.style.setProperty('--letters', String(pixelFactor));
  for (const token of [...fontSize.names, ...lineHeight.names]) {
    element.style.setProperty(`--${token}`, `${Number.parseFloat(readCssTokenValue(element, token)) * tokenFactor}rem`);
  }
}
