import { cssClass } from '../../design/cssClass';
import type { loadingDotsScheme, smallToXlarge } from '../../design/enumerations';
import { LoadingDotsStyle } from '../../design/styles/buttons';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken } from '../../design/tokens';
import css from './LoadingDots.module.css';

interface LoadingDotsProps {
  /** "large" when not given. */
  readonly size?: (typeof smallToXlarge.names)[number] | undefined;
  /** What the dots stand on; "onLight" when not given. */
  readonly scheme?: (typeof loadingDotsScheme.names)[number] | undefined;
  /** How long one dot stays lit, 200 when not given. */
  readonly dotDurationMs?: number | undefined;
  readonly highlight?: ColorToken | undefined;
  readonly color?: ColorToken | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

/** Three dots that light up one after the other. What they stand for is told by the one who shows them. */
export function LoadingDots({ size = 'large', scheme = 'onLight', dotDurationMs = 200, ...props }: LoadingDotsProps) {
  const style = useStyle(LoadingDotsStyle);
  const [highlight, color] =
    scheme === 'onLight'
      ? [style.colorHighlightMono, style.colorNotHighlightMono]
      : [style.colorHighlightColorful, style.colorNotHighlightColorful];
  const looks = cssClass({
    gap: style[`${styleSizes[size]}DotSpacing`],
    '--size': style[`${styleSizes[size]}Size`],
    '--radius': style.cornerRadius,
    '--color': props.color ?? color,
    '--highlight': props.highlight ?? highlight,
    '--turn': `${dotDurationMs}ms`,
  });
  return (
    <span className={`${css.dots} ${looks} ${props.className ?? ''}`} data-testid={props.testId} aria-hidden="true">
      <span />
      <span />
      <span />
    </span>
  );
}

const styleSizes = { small: 'small', medium: 'medium', large: 'large', xlarge: 'xLarge' } as const;
