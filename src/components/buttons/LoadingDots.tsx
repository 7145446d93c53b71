import { cssClass } from '../../design/cssClass';
import type { loadingDotsScheme, smallToXlarge } from '../../design/enumerations';
import { LoadingDotsStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import css from './LoadingDots.module.css';

interface LoadingDotsProps {
  /** The size of the dots. Default: "large". */
  readonly size?: (typeof smallToXlarge.names)[number] | undefined;
  /** Whether the dots are on a dark or a light background. Default: "onLight". */
  readonly scheme?: (typeof loadingDotsScheme.names)[number] | undefined;
  /** How long each dot lights up. Default: 200 ms. */
  readonly dotDurationMs?: number | undefined;
  readonly highlight?: ColorToken | undefined;
  readonly color?: ColorToken | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

/**
 * Three dots that light up one after the other. Screen readers ignore the dots: a loading button has `aria-busy`
 * instead.
 */
export function LoadingDots({ size = 'large', scheme = 'onLight', dotDurationMs = 200, ...props }: LoadingDotsProps) {
  const style = useStyle(LoadingDotsStyle);
  const [highlight, color] =
    scheme === 'onLight'
      ? [style.colorHighlightMono, style.colorNotHighlightMono]
      : [style.colorHighlightColorful, style.colorNotHighlightColorful];
  const dotsClass = cssClass({
    gap: style[`${styleSizes[size]}DotSpacing`],
    '--size': style[`${styleSizes[size]}Size`],
    '--radius': style.cornerRadius,
    '--color': props.color ?? color,
    '--highlight': props.highlight ?? highlight,
    '--turn': `${dotDurationMs}ms`,
  });
  return (
    <span className={`${css.dots} ${dotsClass} ${props.className ?? ''}`} data-testid={props.testId} aria-hidden="true">
      <span />
      <span />
      <span />
    </span>
  );
}

const styleSizes = { small: 'small', medium: 'medium', large: 'large', xlarge: 'xLarge' } as const;
