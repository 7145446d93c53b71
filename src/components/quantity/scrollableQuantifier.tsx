import {
  type CSSProperties,
  type KeyboardEvent,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { cssClass } from '../../design/cssClass';
import { pixelsToRem } from '../../design/fontScale';
import { ScrollableQuantifierStyle } from '../../design/styles/commerce';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import type { Resolved } from '../../engine/nodes/resolveProperties';
import { observeSize } from '../../platform/observeSize';
import { appText } from '../../platform/texts/appText';
import type { RecordOf } from '../../records/record';
import { toCssBoxShadow } from '../cards/boxShadow';
import { scrollOffsetBetweenCenters } from '../scrolling/centerDistance';
import { Text } from '../text/Text';
import { ScrollableQuantifierDefinition } from './definitions';
import { NumberModel } from './numberModel';
import css from './scrollableQuantifier.module.css';
import { useRememberedPickerModel } from './usePickerModel';

/** With more numbers, the strip would be longer than browsers can lay out. */
const maxNumbers = 100_000;
const numbersPerChunk = 100;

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
    // The browser also fires `scrollend` if the shopper hasn't moved the strip.
    if (index === numbers.selectedIndex || index < 0 || index >= count) return;
    picker.changeAmountWithinLimitsAndSend(numbers.numberAt(index));
  };
  const strip = useScrollStrip(numbers.selectedIndex, count, isHorizontal, selectIndex);
  const { firstDrawn, drawnCount } = strip;
  const selectByArrowKey = (event: KeyboardEvent) => {
    const difference = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key];
    if (!difference || disabled) return;
    // Otherwise the browser would scroll the strip as well, and another number would be selected.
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
   * The number at an index is this value plus the index. Usually the value is `min`, because the strip starts with
   * `min`. If `amount` is below `min`, the strip starts with `amount`, followed by `min`.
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

/**
 * Scrolls a strip of equally large items, and calls `onScrollEnd` with the index of the item in the middle. Only the
 * items around the middle are drawn, beginning with `firstDrawn`.
 */
function useScrollStrip(
  selectedIndex: number,
  count: number,
  isHorizontal: boolean,
  onScrollEnd: (index: number) => void,
) {
  const ref = useRef<HTMLDivElement>(null);
  const lastSize = useRef('');
  const [middleIndex, setMiddleIndex] = useState(selectedIndex);
  const [previousSelectedIndex, setPreviousSelectedIndex] = useState(selectedIndex);
  if (previousSelectedIndex !== selectedIndex) {
    setPreviousSelectedIndex(selectedIndex);
    setMiddleIndex(selectedIndex);
  }
  const { firstDrawn, drawnCount } = findDrawnRange(middleIndex, count);

  const scrollToSelected = () => {
    const strip = ref.current;
    const item = strip?.children[selectedIndex - firstDrawn];
    if (!strip || !item) return;
    const { x, y } = scrollOffsetBetweenCenters(item, strip);
    if (isHorizontal) strip.scrollLeft += x;
    else strip.scrollTop += y;
  };
  /**
   * Browsers may move the strip to any position when its size changes or when it becomes visible. In this case, scrolls
   * back to the selected number and returns true, so that the caller doesn't select the number at the accidental
   * position.
   */
  const scrollBackIfResized = (strip: HTMLElement): boolean => {
    const size = `${strip.clientWidth} ${strip.clientHeight}`;
    if (size === lastSize.current) return false;
    lastSize.current = size;
    scrollToSelected();
    return true;
  };
  const handleScroll = (onMiddleIndex: (index: number) => void) => {
    const strip = ref.current;
    if (!strip || scrollBackIfResized(strip)) return;
    onMiddleIndex(firstDrawn + findIndexInMiddle(strip, isHorizontal ? 'x' : 'y'));
  };

  const scrollToSelectedNow = useEffectEvent(scrollToSelected);
  const handleResize = useEffectEvent(scrollBackIfResized);
  // Not after each render: while a finger moves the strip, `middleIndex` changes, but no number is selected yet.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them moves the selected number
  useLayoutEffect(() => scrollToSelectedNow(), [selectedIndex, count, isHorizontal]);
  useLayoutEffect(() => {
    const strip = ref.current as HTMLElement;
    handleResize(strip);
    return observeSize([strip], () => handleResize(strip));
  }, []);
  const events = {
    onScroll: () => handleScroll(setMiddleIndex),
    onScrollEnd: () => handleScroll(onScrollEnd),
  };
  return { ref, middleIndex, firstDrawn, drawnCount, events };
}

/** Returns which items to draw: the chunk that contains the item in the middle, and the chunks next to it. */
function findDrawnRange(middleIndex: number, count: number): { firstDrawn: number; drawnCount: number } {
  const middleChunk = Math.floor(middleIndex / numbersPerChunk);
  const firstDrawn = Math.max(0, middleChunk - 1) * numbersPerChunk;
  const drawnCount = Math.min(count - firstDrawn, 3 * numbersPerChunk);
  return { firstDrawn, drawnCount };
}

/**
 * Returns the index of the drawn item that is nearest to the middle. All items have the same size, so the distance
 * between the first two is enough to calculate it.
 */
function findIndexInMiddle(strip: Element, axis: 'x' | 'y'): number {
  const [first, second] = strip.children;
  if (!first || !second) return 0;
  const firstDistance = scrollOffsetBetweenCenters(first, strip)[axis];
  const itemSize = scrollOffsetBetweenCenters(second, strip)[axis] - firstDistance;
  return Math.round(-firstDistance / itemSize || 0);
}
