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
  const { minCount, maxCount, disabled, styleOverrides: own } = properties;
  const { picker } = useRememberedPickerModel(NumberModel, properties, self);
  const { amount } = useSyncExternalStore(picker.subscribe, picker.view);
  const style = useStyle(ScrollableQuantifierStyle);
  const isSideways = (own?.scrollDirection ?? style.scrollDirection) === 'horizontal';
  const numbers = new NumberStrip(minCount, maxCount, amount);
  const { count } = numbers;
  const choose = (place: number) => {
    // The browser also fires `scrollend` if the shopper hasn't moved the strip.
    if (place !== numbers.chosen && place >= 0 && place < count) picker.setToNearestPossible(numbers.numberAt(place));
  };
  const strip = useStrip(numbers.chosen, count, isSideways, choose);
  const { first, drawn } = strip;
  const [width, height] = [own?.width ?? style.width, own?.height ?? style.height];
  const box = cssClass({
    width: pixelsToRem(width),
    height: pixelsToRem(height),
    background: own?.backgroundColor ?? style.backgroundColor,
    boxShadow: own?.boxShadow ? toCssBoxShadow(own?.boxShadow) : style.boxShadow,
    borderRadius: own?.borderRadius ?? style.borderRadius,
    '--length': pixelsToRem(isSideways ? width : height),
    '--share': String(own?.viewportFraction ?? style.viewportFraction),
    '--sides': own?.horizontalPadding ?? style.horizontalPadding,
    '--chosen': disabled
      ? (own?.fontColorDisabled ?? style.fontColorDisabled)
      : (own?.fontColorEnabled ?? style.fontColorEnabled),
    '--other': own?.colorText ?? style.colorText,
    '--other-opacity': own?.opacity === undefined ? style.opacity : String(own?.opacity),
  });
  const step = (event: KeyboardEvent) => {
    const by = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[event.key];
    if (!by || disabled) return;
    // The browser would also scroll the strip, but to another number.
    event.preventDefault();
    choose(numbers.chosen + by);
  };
  return (
    <div {...self.root} className={`${css.box} ${box}`}>
      <div
        {...strip.events}
        ref={strip.ref}
        className={`${css.strip} ${isSideways ? css.sideways : ''} ${disabled ? css.still : ''}`}
        style={{ '--before': first, '--after': count - first - drawn } as CSSProperties}
        role="spinbutton"
        tabIndex={disabled ? undefined : 0}
        aria-label={appText('quantity')}
        aria-valuenow={amount}
        aria-valuemin={minCount}
        aria-valuemax={maxCount}
        aria-disabled={disabled || undefined}
        onKeyDown={step}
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
              align={own?.textAlign ?? style.align}
              styleOverrides={own}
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
  readonly chosen: number;
  private readonly first: number;

  constructor(
    least: number,
    most: number,
    private readonly amount: number,
  ) {
    const count = Math.min(Math.max(0, most - least + 1), maxNumbers);
    const place = amount - least;
    const isBefore = place < 0;
    const isOutside = isBefore || place >= count;
    this.first = isBefore ? least - 1 : least;
    this.count = isOutside ? count + 1 : count;
    this.chosen = isBefore ? 0 : Math.min(place, count);
  }

  numberAt(index: number): number {
    return index === this.chosen ? this.amount : this.first + index;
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
