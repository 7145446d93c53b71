/*
 * Draws a single mark and a row of page dots, both from records defined in `laterDefinitions`. The
 * mark works out its own size and shape from overrides and theme, while the row hands its
 * overrides to `PageDots` and only adds the label, such as "3 / 5" for `current` 2 and `itemCount`
 * 5.
 */
import { look } from '../../design/look';
import { IndicatorStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { older } from '../older';
import css from './indicators.module.css';
import { IndicatorDefinition, IndicatorLegacyProperties, IndicatorListDefinition } from './laterDefinitions';
import { PageDots } from './PageDots';

/** A mark in one colour. */
export const indicator = component(
  IndicatorDefinition,
  ({ color, size, semanticLabel, styleOverrides: own }, self) => {
    const style = useStyle(IndicatorStyle);
    // The override comes first, then the theme's diameter for the chosen size; "large" maps to
    // `indicatorDiameterDefault`.
    const diameter = own?.diameter ?? style[diameters[size]];
    const face = look({
      width: diameter,
      height: diameter,
      backgroundColor: color,
      borderRadius: (own?.shape ?? style.indicatorShape) === 'circle' ? '50%' : undefined,
      transitionDuration: `${own?.animationDuration ?? style.indicatorAnimationDuration}ms`,
    });
    // Without a label, or with an empty one, the mark gets no role, so screen readers aren't told
    // of an image that has no name.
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

/**
 * Every size that the definition accepts needs an entry here, or the lookup in the style would
 * yield undefined.
 */
const diameters = {
  small: 'indicatorDiameterSmall',
  medium: 'indicatorDiameterMedium',
  large: 'indicatorDiameterDefault',
} as const;

/** A dot for each page, and which one it is. */
export const indicatorList = component(IndicatorListDefinition, ({ current, itemCount, styleOverrides: own }, self) => (
  <div className={css.row} role="img" aria-label={`${current + 1} / ${itemCount}`}>
    <PageDots
      current={current}
      count={itemCount}
      color={own?.unselectedIndicatorColor}
      selectedColor={own?.selectedIndicatorColor}
      padding={own?.indicatorBetweenPadding}
      testId={self.root['data-testid']}
    />
  </div>
));
