/*
 * Draws one dot or square whose size, shape and animation come from the theme unless the document
 * overrides them. The record definitions describe the accepted properties, and the component
 * resolves each value in the order override, then theme. Older documents are read through their
 * own record, whose `diameter` ends up as a style override if no `size` is given.
 */
import { cssClass } from '../../design/cssClass';
import { boxShape, size } from '../../design/enumerations';
import { IndicatorStyle } from '../../design/styles/navigation';
import { useStyle } from '../../design/ThemeScope';
import { color } from '../../design/tokens';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { ariaAttributes } from '../ariaRole';
import { convertOlder } from '../convertOlder';
import css from './indicators.module.css';

/**
 * These fields have no defaults on purpose of the fallback: an absent value stays undefined, and
 * `??` then picks the theme's value.
 */
const IndicatorStyleOverrides = record('IndicatorStyleOverrides', {
  /** The width and height in pixels. */
  diameter: bound.real(),
  shape: bound.oneOf(boxShape)(),
  /** How long a change of the colour takes, in milliseconds. */
  animationDuration: bound.integer(),
});

const IndicatorDefinition = record('IndicatorDefinition', {
  ...header,
  color: bound.oneOf(color)('qx-color-neutral-40'),
  /** A text for screen readers. */
  semanticLabel: bound.text(),
  size: bound.oneOf(size)('large'),
  styleOverrides: nested(IndicatorStyleOverrides)(),
});

const IndicatorLegacyProperties = record('IndicatorLegacyProperties', {
  diameter: real(8),
  color: text('gray_400'),
  semanticLabel: text(),
});

/** A coloured dot or square. */
export const indicator = component(
  IndicatorDefinition,
  ({ color, size, semanticLabel, styleOverrides: overrides }, self) => {
    const style = useStyle(IndicatorStyle);
    // With size "medium" and no override, this reads `style.indicatorDiameterMedium`. An override
    // of 12 wins over any size, and so does 0, because `??` skips only null and undefined.
    const diameter = overrides?.diameter ?? style[diameters[size]];
    // A shape other than "circle" leaves the radius undefined, so this class adds no rounding.
    const dotClass = cssClass({
      width: diameter,
      height: diameter,
      backgroundColor: color,
      borderRadius: (overrides?.shape ?? style.indicatorShape) === 'circle' ? '50%' : undefined,
      transitionDuration: `${overrides?.animationDuration ?? style.indicatorAnimationDuration}ms`,
    });
    return <div {...self.root} {...ariaAttributes(semanticLabel, 'img')} className={`${css.dot} ${dotClass}`} />;
  },
  {
    older: {
      record: IndicatorLegacyProperties,
      rules: {
        color: { from: 'color', as: convertOlder.color },
        'styleOverrides.diameter': { from: 'diameter', else: 8, when: (_, { size }) => !size },
      },
    },
  },
);

/**
 * The component reads this table only while rendering, when the module has finished loading, so it
 * can stand below. `as const` keeps the values as literal keys that can index the style.
 */
const diameters = {
  small: 'indicatorDiameterSmall',
  medium: 'indicatorDiameterMedium',
  large: 'indicatorDiameterDefault',
} as const;
