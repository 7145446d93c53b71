import { type CSSProperties, type KeyboardEvent, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { pixelsToRem } from '../../design/fontScale';
import { ScrollableQuantifierStyle } from '../../design/styles/commerce';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { appText } from '../../platform/texts/appText';
import type { RecordOf } from '../../records/record';
import { toCssBoxShadow } from '../cards/boxShadow';
import { Text } from '../text/Text';
import { ScrollableQuantifierDefinition } from './definitions';
import { NumberModel } from './numberModel';
import css from './scrollableQuantifier.module.css';
import { useRememberedPickerModel } from './usePickerModel';
import { useVirtualizedScrollStrip } from './useVirtualizedScrollStrip';

/**
 * The maximum count of numbers in the strip. With more numbers, the strip would be too long for browsers to lay out.
 */
const maxNumbers = 100_000;

/** A strip of numbers to scroll through. When scrolling ends, the number in the middle is selected. */
export const scrollableQuantifier = component(ScrollableQuantifierDefinition, (properties, self) => {
  const { minCount, maxCount, disabled, styleOverrides: overrides } = properties;
  const { picker } = useRememberedPickerModel(NumberModel, properties, self);
  const { amount } = useSyncExternalStore(picker.subscribe, picker.view);
  const style = useStyle(ScrollableQuantifierStyle);
  const isHorizontal = (overrides?.scrollDirection ?? style.scrollDirection) === 'horizontal';
  const numbers = new NumberStrip(minCount, maxCount, amount);
  const { count } = numbers;
  const selectIndex = (index: number) => {
    // Nothing to do if the middle number is still the selected one: the browser also fires `scrollend` if the shopper
    // hasn't moved the strip.
    if (index === numbers.selectedIndex || index < 0 || index >= count) return;
    picker.changeAmountWithinLimitsAndSend(numbers.numberAt(index));
  };
  const strip = useVirtualizedScrollStrip(numbers.selectedIndex, count, isHorizontal, selectIndex);
  const { firstDrawn, drawnCount } = strip;
  const selectByArrowKey = (event: KeyboardEvent) => {
    const difference = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key];
    if (!difference || disabled) return;
    // Prevent the browser from scrolling the strip as well, which would select another number.
    event.preventDefault();
    selectIndex(numbers.selectedIndex + difference);
  };
  return (
    <div {...self.root} className={`${css.box} ${boxClass(style, overrides, isHorizontal, disabled)}`}>
      <div
        {...strip.events}
        ref={strip.ref}
        className={`${css.strip} ${isHorizontal ? css.sideways : ''} ${disabled ? css.still : ''}`}
        style={{ '--before': firstDrawn, '--after': count - firstDrawn - drawnCount } as CSSProperties}
        role="spinbutton"
        tabIndex={disabled ? undefined : 0}
        aria-label={appText('quantity')}
        aria-valuenow={amount}
        aria-valuemin={minCount}
        aria-valuemax={maxCount}
        aria-disabled={disabled || undefined}
        onKeyDown={selectByArrowKey}
        data-testid={self.partName('carousel_slider')}
      >
        {Array.from({ length: drawnCount }, (_, offset) => firstDrawn + offset).map((index) => (
          <div key={index} className={css.number} aria-current={index === strip.middleIndex || undefined}>
            <Text
              color="inherit"
              isHeading={false}
              fontFamily={style.fontFamily}
              fontWeight={style.fontWeight}
              fontSize={style.fontSize}
              lineHeight={style.lineHeight}
              align={overrides?.textAlign ?? style.align}
              styleOverrides={overrides}
            >
              {String(numbers.numberAt(index))}
            </Text>
          </div>
        ))}
      </div>
    </div>
  );
});

function boxClass(
  style: ScrollableQuantifierStyle,
  overrides: Resolved<RecordOf<typeof ScrollableQuantifierDefinition>>['styleOverrides'],
  isHorizontal: boolean,
  disabled: boolean,
): string {
  const { width = style.width, height = style.height, opacity } = overrides ?? {};
  const enabledColor = overrides?.fontColorEnabled ?? style.fontColorEnabled;
  const disabledColor = overrides?.fontColorDisabled ?? style.fontColorDisabled;
  return cssClass({
    width: pixelsToRem(width),
    height: pixelsToRem(height),
    background: overrides?.backgroundColor ?? style.backgroundColor,
    boxShadow: overrides?.boxShadow ? toCssBoxShadow(overrides.boxShadow) : style.boxShadow,
    borderRadius: overrides?.borderRadius ?? style.borderRadius,
    '--length': pixelsToRem(isHorizontal ? width : height),
    '--share': String(overrides?.viewportFraction ?? style.viewportFraction),
    '--sides': overrides?.horizontalPadding ?? style.horizontalPadding,
    '--chosen': disabled ? disabledColor : enabledColor,
    '--other': overrides?.colorText ?? style.colorText,
    '--other-opacity': opacity === undefined ? style.opacity : String(opacity),
  });
}

/**
 * The numbers from `min` to `max`. If the document selects a number outside this range, the strip also contains that
 * number, at its start or end, until the shopper selects another one.
 */
class NumberStrip {
  readonly count: number;
  /** The position of the selected number in the strip. */
  readonly selectedIndex: number;
  /**
   * The difference between a number on the strip and its index. Usually this is `min`, the first number. If `amount` is
   * below `min`, the strip starts with `amount` and continues with `min`, so the difference is `min - 1`.
   */
  private readonly numberMinusIndex: number;

  constructor(
    min: number,
    max: number,
    private readonly amount: number,
  ) {
    const countInRange = Math.min(Math.max(0, max - min + 1), maxNumbers);
    const isBeforeRange = amount < min;
    const isAfterRange = amount >= min + countInRange;
    this.count = isBeforeRange || isAfterRange ? countInRange + 1 : countInRange;
    this.numberMinusIndex = isBeforeRange ? min - 1 : min;
    this.selectedIndex = isAfterRange ? countInRange : Math.max(0, amount - min);
  }

  numberAt(index: number): number {
    return index === this.selectedIndex ? this.amount : this.numberMinusIndex + index;
  }
}
