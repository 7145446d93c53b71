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
  const { minimumSizeDotList: maxFullDots } = style;
  // Some invisible dots are drawn as well, so that they can grow when the current page changes.
  const maxDistance = maxFullDots + 10;
  const dotClasses = {
    full: cssClass({ width: style.indicatorDiameterDefault }),
    medium: cssClass({ width: style.indicatorDiameterMedium }),
    small: cssClass({ width: style.indicatorDiameterSmall }),
    none: cssClass({ width: 0, marginInline: 0 }),
  };
  return (
    <span
      className={`${css.dots} ${rowClass(colors, style, count > maxFullDots)} ${className}`}
      data-testid={testId}
      aria-hidden="true"
    >
      {indexesAround(current, count, maxDistance).map((index) => (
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

function rowClass(colors: Partial<PageDotsProps>, style: IndicatorStyle, isLong: boolean): string {
  const diameter = style.indicatorDiameterDefault;
  // The theme sets the width of the row as a number of dots.
  const minDots = isLong ? style.maximumScaleWidth : style.minimumScaleWidth;
  return cssClass({
    minWidth: minDots * diameter,
    height: diameter,
    '--color': colors.color ?? 'qx-color-interface-surface-secondary',
    '--selected': colors.selectedColor ?? 'qx-color-semantic-info-basis',
    '--padding': colors.padding ?? 'qx-space-05',
    '--pace': `${style.indicatorAnimationDuration}ms`,
    '--radius': style.indicatorShape === 'circle' ? '50%' : '0',
  });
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

/** Returns the size of a dot. If there are too many dots, those that are far away from the current one get smaller. */
function dotSize(
  index: number,
  current: number,
  count: number,
  maxFullDots: number,
): 'full' | 'medium' | 'small' | 'none' {
  if (count <= maxFullDots) return 'full';
  const [firstFull, lastFull] = findFullDots(current, count, maxFullDots);
  const distance = Math.max(firstFull - index, index - lastFull);
  if (distance <= 0) return 'full';
  if (distance === 1) return 'medium';
  // Next to several full-size dots, one medium and one small dot are visible. Next to a single full-size dot, there are
  // more small dots.
  const invisibleFrom = firstFull === lastFull ? maxFullDots : 3;
  return distance < invisibleFrom ? 'small' : 'none';
}

/**
 * Returns the first and the last dot with the full size. If the current dot is near an end of the row, the
 * `maxFullDots` dots at that end have the full size. Otherwise, only the current dot has the full size.
 */
function findFullDots(current: number, count: number, maxFullDots: number): readonly [first: number, last: number] {
  if (current < maxFullDots) return [0, maxFullDots - 1];
  if (current >= count - maxFullDots) return [count - maxFullDots, count - 1];
  return [current, current];
}
