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
import { observeSize } from '../../platform/observeSize';
import { appText } from '../../platform/texts/appText';
import { toCssBoxShadow } from '../cards/boxShadow';
import { distanceBetweenCenters } from '../scrolling/centerDistance';
import { Text } from '../text/Text';
import { ScrollableQuantifierDefinition } from './definitions';
import { NumberModel } from './numberModel';
import css from './scrollableQuantifier.module.css';
import { useRememberedPickerModel } from './usePickerModel';

/** With more numbers, the strip would be longer than browsers can lay out. */
const maxNumbers = 100_000;
/** Three chunks are drawn at once: the one around the middle of the strip, and its neighbours. */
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
  const selectIndex = (place: number) => {
    // The browser also fires `scrollend` if the shopper hasn't moved the strip.
    if (place !== numbers.selectedIndex && place >= 0 && place < count)
      picker.setToNearestPossible(numbers.numberAt(place));
  };
  const strip = useStrip(numbers.selectedIndex, count, isHorizontal, selectIndex);
  const { first, drawn } = strip;
  const [width, height] = [overrides?.width ?? style.width, overrides?.height ?? style.height];
  const boxClass = cssClass({
    width: pixelsToRem(width),
    height: pixelsToRem(height),
    background: overrides?.backgroundColor ?? style.backgroundColor,
    boxShadow: overrides?.boxShadow ? toCssBoxShadow(overrides?.boxShadow) : style.boxShadow,
    borderRadius: overrides?.borderRadius ?? style.borderRadius,
    '--length': pixelsToRem(isHorizontal ? width : height),
    '--share': String(overrides?.viewportFraction ?? style.viewportFraction),
    '--sides': overrides?.horizontalPadding ?? style.horizontalPadding,
    '--chosen': disabled
      ? (overrides?.fontColorDisabled ?? style.fontColorDisabled)
      : (overrides?.fontColorEnabled ?? style.fontColorEnabled),
    '--other': overrides?.colorText ?? style.colorText,
    '--other-opacity': overrides?.opacity === undefined ? style.opacity : String(overrides?.opacity),
  });
  const selectByArrowKey = (event: KeyboardEvent) => {
    const difference = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key];
    if (!difference || disabled) return;
    // The browser would also scroll the strip, but to another number.
    event.preventDefault();
    selectIndex(numbers.selectedIndex + difference);
  };
  return (
    <div {...self.root} className={`${css.box} ${boxClass}`}>
      <div
        {...strip.events}
        ref={strip.ref}
        className={`${css.strip} ${isHorizontal ? css.sideways : ''} ${disabled ? css.still : ''}`}
        style={{ '--before': first, '--after': count - first - drawn } as CSSProperties}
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
        {Array.from({ length: drawn }, (_, index) => first + index).map((place) => (
          <div key={place} className={css.number} aria-current={place === strip.middle || undefined}>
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
              {String(numbers.numberAt(place))}
            </Text>
          </div>
        ))}
      </div>
    </div>
  );
});

/**
 * The numbers from `min` to `max`. If the document selects a number outside this range, it is added at the end of the
 * strip until the shopper selects another one.
 */
class NumberStrip {
  readonly count: number;
  /** The position of the selected number in the strip. */
  readonly selectedIndex: number;
  private readonly first: number;

  constructor(
    min: number,
    max: number,
    private readonly amount: number,
  ) {
    const count = Math.min(Math.max(0, max - min + 1), maxNumbers);
    const index = amount - min;
    const isBefore = index < 0;
    const isOutside = isBefore || index >= count;
    this.first = isBefore ? min - 1 : min;
    this.count = isOutside ? count + 1 : count;
    this.selectedIndex = isBefore ? 0 : Math.min(index, count);
  }

  numberAt(index: number): number {
    return index === this.selectedIndex ? this.amount : this.first + index;
  }
}

/**
 * Scrolls a strip of equally large items, and finds the one in the middle. Only the items around it are drawn,
 * beginning with `first`.
 */
function useStrip(chosen: number, count: number, isSideways: boolean, onRest: (place: number) => void) {
  const ref = useRef<HTMLDivElement>(null);
  const size = useRef('');
  const [middle, setMiddle] = useState(chosen);
  const [shown, setShown] = useState(chosen);
  if (shown !== chosen) {
    setShown(chosen);
    setMiddle(chosen);
  }
  const first = Math.max(0, numbersPerChunk * (Math.floor(middle / numbersPerChunk) - 1));
  const show = () => {
    const strip = ref.current;
    const part = strip?.children[chosen - first];
    if (!strip || !part) return;
    const { x, y } = distanceBetweenCenters(part, strip);
    if (isSideways) strip.scrollLeft += x;
    else strip.scrollTop += y;
  };
  /**
   * A strip that changes its size or becomes visible can have any scroll position. Then it goes back to the selected
   * number, instead of selecting another one.
   */
  const follow = (tell?: (place: number) => void) => {
    const strip = ref.current;
    if (!strip) return;
    const before = size.current;
    size.current = `${strip.clientWidth} ${strip.clientHeight}`;
    if (size.current !== before) show();
    else tell?.(first + findIndexInMiddle(strip, isSideways ? 'x' : 'y'));
  };
  const showNow = useEffectEvent(show);
  const resize = useEffectEvent(() => follow());
  // Not after each render: while a finger moves the strip, `middle` changes, but no number is selected yet.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them moves the selected number
  useLayoutEffect(() => showNow(), [chosen, count, isSideways]);
  useLayoutEffect(() => {
    resize();
    return observeSize([ref.current as Element], () => resize());
  }, []);
  const events = { onScroll: () => follow(setMiddle), onScrollEnd: () => follow(onRest) };
  return { ref, middle, first, drawn: Math.min(count - first, 3 * numbersPerChunk), events };
}

/**
 * Returns the index of the drawn item that is nearest to the middle. All items have the same size, so the distance
 * between the first two is enough to calculate it.
 */
function findIndexInMiddle(strip: Element, axis: 'x' | 'y'): number {
  const [start = 0, next = Number.POSITIVE_INFINITY] = [...strip.children]
    .slice(0, 2)
    .map((part) => distanceBetweenCenters(part, strip)[axis]);
  return Math.round(-start / (next - start) || 0);
}
