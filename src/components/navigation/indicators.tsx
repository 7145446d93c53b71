import { useEffect, useRef } from 'react';
import { look } from '../../design/look';
import { IndicatorStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { older } from '../older';
import { dotWidth } from './dotWidth';
import css from './indicators.module.css';
import { IndicatorDefinition, IndicatorLegacyProperties, IndicatorListDefinition } from './laterDefinitions';

/** A mark in one colour. */
export const indicator = component(
  IndicatorDefinition,
  ({ color, size, semanticLabel, styleOverrides: own }, self) => {
    const style = useStyle(IndicatorStyle);
    const diameter = own?.diameter ?? style[diameters[size]];
    const face = look({
      width: diameter,
      height: diameter,
      backgroundColor: color,
      borderRadius: (own?.shape ?? style.indicatorShape) === 'circle' ? '50%' : undefined,
      transitionDuration: `${own?.animationDuration ?? style.indicatorAnimationDuration}ms`,
    });
    const named = semanticLabel ? { role: 'img', 'aria-label': semanticLabel } : undefined;
    return <div {...self.root} {...named} className={`${css.dot} ${face}`} />;
  },
  {
    older: {
      record: IndicatorLegacyProperties,
      rules: {
        color: { from: 'color', as: older.color },
        'styleOverrides.diameter': { from: 'diameter', else: 8, when: (_, { size }) => !size },
      },
    },
  },
);

const diameters = {
  small: 'indicatorDiameterSmall',
  medium: 'indicatorDiameterMedium',
  large: 'indicatorDiameterDefault',
} as const;

/** A dot for each page, and which one it is. Of many pages only the nearest have one. */
export const indicatorList = component(IndicatorListDefinition, ({ current, itemCount, styleOverrides: own }, self) => {
  const style = useStyle(IndicatorStyle);
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another dot is the current one
  useEffect(() => {
    const dot = row.current?.querySelector<HTMLElement>('[data-current]');
    if (row.current && dot) row.current.scrollTo({ left: dot.offsetLeft - row.current.clientWidth / 2 });
  }, [current]);
  const most = style.minimumSizeDotList;
  const scale = itemCount > most ? style.maximumScaleWidth : style.minimumScaleWidth;
  const first = Math.max(0, current - most - 2);
  const count = Math.max(0, Math.min(itemCount, current + most + 3) - first);
  return (
    <div
      {...self.root}
      ref={row}
      role="img"
      aria-label={`${current + 1} / ${itemCount}`}
      className={`${css.row} ${look({ width: scale * style.indicatorDiameterDefault, height: style.indicatorDiameterDefault })}`}
    >
      {Array.from({ length: count }, (_, place) => {
        const index = first + place;
        const width = dotWidth(index, { current, itemCount }, style);
        const color =
          index === current
            ? (own?.selectedIndicatorColor ?? 'qx-color-semantic-info-basis')
            : (own?.unselectedIndicatorColor ?? 'qx-color-interface-surface-secondary');
        const isRound = style.indicatorShape === 'circle';
        const face = look({
          width,
          height: isRound ? width : '100%',
          marginInline: width > 0 ? (own?.indicatorBetweenPadding ?? 'qx-space-05') : 0,
          backgroundColor: color,
          borderRadius: isRound ? '50%' : undefined,
          transitionDuration: `${style.indicatorAnimationDuration}ms`,
        });
        return <div key={index} data-current={index === current || undefined} className={`${css.dot} ${face}`} />;
      })}
    </div>
  );
});
