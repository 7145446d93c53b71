import { cssClass } from '../../design/cssClass';
import { IndicatorStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import type { ColorToken, SpaceToken } from '../../design/tokens';
import { partName } from '../../engine/nodes/partName';
import css from './PageDots.module.css';

interface PageDotsProps {
  readonly current: number;
  readonly count: number;
  readonly color?: ColorToken | undefined;
  readonly selectedColor?: ColorToken | undefined;
  /** The space on both sides of each dot. */
  readonly padding?: SpaceToken | undefined;
  readonly className?: string | undefined;
  readonly testId?: string | undefined;
}

/**
 * A row of dots, one for each page, in which the current page is highlighted. If there are many pages, only the dots
 * near the current one are visible.
 */
export function PageDots({ current, count, className = '', testId, ...colors }: PageDotsProps) {
  const style = useStyle(IndicatorStyle);
  const { indicatorDiameterDefault: diameter, minimumSizeDotList: maxFullDots } = style;
  const scale = count > maxFullDots ? style.maximumScaleWidth : style.minimumScaleWidth;
  const rowClass = cssClass({
    minWidth: scale * diameter,
    height: diameter,
    '--color': colors.color ?? 'qx-color-interface-surface-secondary',
    '--selected': colors.selectedColor ?? 'qx-color-semantic-info-basis',
    '--padding': colors.padding ?? 'qx-space-05',
    '--pace': `${style.indicatorAnimationDuration}ms`,
    '--radius': style.indicatorShape === 'circle' ? '50%' : '0',
  });
  const dotClasses = {
    full: cssClass({ width: diameter }),
    medium: cssClass({ width: style.indicatorDiameterMedium }),
    small: cssClass({ width: style.indicatorDiameterSmall }),
    none: cssClass({ width: 0, marginInline: 0 }),
  };
  return (
    <span className={`${css.dots} ${rowClass} ${className}`} data-testid={testId} aria-hidden="true">
      {indexesAround(current, count, maxFullDots + 10).map((index) => (
        <span
          key={index}
          className={dotClasses[dotSize(index, current, count, maxFullDots)]}
          data-current={index === current || undefined}
          data-testid={partName(testId, 'animated_container')}
        />
      ))}
    </span>
  );
}

/**
 * Returns the indexes of the dots to draw: the current one, and up to `maxDistance` before and after it. Dots that are
 * further away would be invisible.
 */
function indexesAround(current: number, count: number, maxDistance: number): readonly number[] {
  const last = Math.min(count, Math.max(current, 0) + maxDistance);
  const first = Math.max(0, Math.min(current, last) - maxDistance);
  return Array.from({ length: last - first }, (_, index) => first + index);
}

/**
 * Returns the size of a dot. If there are too many dots, only some have the full size: the first ones while the current
 * dot is among them, the last ones while it is among those, and in between only the current dot. The further away the
 * other dots are from these, the smaller they get, until they disappear.
 */
function dotSize(
  index: number,
  current: number,
  count: number,
  maxFullDots: number,
): 'full' | 'medium' | 'small' | 'none' {
  if (count <= maxFullDots) return 'full';
  const firstFullDotAtEnd = count - maxFullDots;
  const isAtStart = current < maxFullDots;
  const isAtEnd = !isAtStart && current >= firstFullDotAtEnd;
  let distanceFromFullDots = Math.abs(index - current);
  if (isAtStart) distanceFromFullDots = index - maxFullDots + 1;
  if (isAtEnd) distanceFromFullDots = firstFullDotAtEnd - index;
  if (distanceFromFullDots <= 0) return 'full';
  if (distanceFromFullDots === 1) return 'medium';
  const invisibleFrom = isAtStart || isAtEnd ? 3 : maxFullDots;
  return distanceFromFullDots < invisibleFrom ? 'small' : 'none';
}
