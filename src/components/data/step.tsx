import { cssClass } from '../../design/cssClass';
import { axis, smallOrLarge } from '../../design/enumerations';
import { toTextScaledLength } from '../../design/fontScale';
import { DividerStyle } from '../../design/styles/cards';
import { TrackerStyle } from '../../design/styles/feedback';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { boolean, integer, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import layout from '../layout/layout.module.css';
import { Icon } from '../pictures/Icon';
import { Text } from '../text/Text';
import css from './tracker.module.css';
import { TrackerLabel } from './trackerLabel';

const StepDefinition = record('StepDefinition', {
  ...header,
  title: requiredOrNull(bound.text()),
  /** A text below the title. */
  subtitle: bound.text(),
  /** Shows a check mark instead of the number. */
  isCompleted: bound.boolean(false),
  /** Highlights the step that is in progress. */
  isActive: bound.boolean(false),
  size: bound.oneOf(smallOrLarge)('large'),
  /** "vertical" shows the title next to the number. "horizontal" shows only the number. */
  orientation: bound.oneOf(axis)('vertical'),
  /** The number of the step. A "tracker" sets this property itself. */
  index: integer(1),
  /** Whether this is the last step. There is no line after the last step. A "tracker" sets this property itself. */
  isLastStep: boolean(false),
});

/** A step of a tracker: a circle with its number or a check mark, and a line to the next step. */
export const step = component(StepDefinition, (properties, self) => {
  const { title, subtitle, isCompleted, isActive, size, orientation, index, isLastStep } = properties;
  const style = useStyle(TrackerStyle);
  const dividerColor = useStyle(DividerStyle).color;
  const isVertical = orientation === 'vertical';
  const isReached = isActive || isCompleted;
  const isLarge = size === 'large';
  // The circle grows with the font size that the shopper has set, so that the number still fits inside.
  const diameter = toTextScaledLength(style[`${size}CircleSize`]);
  const circleClass = cssClass({
    width: diameter,
    height: diameter,
    backgroundColor: isReached ? style.stepActivatedColor : style.stepDeactivatedColor,
    borderColor: style.borderColor,
    borderWidth: style.borderWidth,
  });
  const lineClass = cssClass({
    ...(isVertical
      ? { width: style.dividerThickness, minHeight: style.dividerHeight }
      : { height: style.dividerThickness, minWidth: style.horizontalStepperWidth }),
    backgroundColor: isCompleted ? style.dividerActivatedColor : dividerColor,
  });
  return (
    <div
      {...self.root}
      className={`${layout.wide} ${css.step} ${css[orientation]}`}
      aria-current={isActive ? 'step' : undefined}
    >
      <div className={css.way}>
        <div className={`${css.circle} ${circleClass}`}>
          {isCompleted ? (
            <Icon
              name={style.iconName}
              family={style.iconFontFamily}
              size={isLarge ? style.largeIcon : style.smallIcon}
              color={style.iconColor}
            />
          ) : (
            <Text
              fontSize={isLarge ? style.fontSizeLarge : style.fontSizeSmall}
              color={isReached ? style.indexActivatedColor : style.indexDeactivatedColor}
            >
              {String(index)}
            </Text>
          )}
        </div>
        {!isLastStep && <div className={`${css.line} ${lineClass}`} />}
      </div>
      {isVertical && <TrackerLabel title={title} subtitle={subtitle} size={size} orientation={orientation} />}
    </div>
  );
});
