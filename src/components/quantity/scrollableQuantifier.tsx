import { type CSSProperties, type KeyboardEvent, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { rem } from '../../design/letterSize';
import { look } from '../../design/look';
import { ScrollableQuantifierStyle } from '../../design/styles/commerce';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { boxShadow } from '../cards/boxShadow';
import { Text } from '../text/Text';
import { ScrollableQuantifierDefinition } from './definitions';
import css from './scrollableQuantifier.module.css';
import { useModel } from './useModel';
import { ValueModel } from './valueModel';

/** More numbers make a strip that is longer than browsers can lay out. */
const mostNumbers = 100_000;
/** So many are drawn at once, and as many before and after them. */
const within = 100;

/** Numbers to scroll through. Once they are at rest, the one in the middle is chosen. */
export const scrollableQuantifier = component(ScrollableQuantifierDefinition, (properties, self) => {
  const { minCount, maxCount, disabled, styleOverrides: own } = properties;
  const { picker } = useModel(ValueModel, properties, self);
  const { amount } = useSyncExternalStore(picker.subscribe, picker.view);
  const style = useStyle(ScrollableQuantifierStyle);
  const isSideways = (own?.scrollDirection ?? style.scrollDirection) === 'horizontal';
  const count = Math.min(Math.max(0, maxCount - minCount + 1), mostNumbers);
  const strip = useStrip(amount - minCount, count, isSideways, (place) => picker.choose(minCount + place));
  const first = Math.max(0, within * (Math.floor(strip.middle / within) - 1));
  const drawn = Math.max(0, Math.min(count - first, 3 * within));
  const [width, height] = [own?.width ?? style.width, own?.height ?? style.height];
  const box = look({
    width: rem(width),
    height: rem(height),
    background: own?.backgroundColor ?? style.backgroundColor,
    boxShadow: own?.boxShadow ? boxShadow(own?.boxShadow) : style.boxShadow,
    borderRadius: own?.borderRadius ?? style.borderRadius,
    '--length': rem(isSideways ? width : height),
    '--share': String(own?.viewportFraction ?? style.viewportFraction),
    '--sides': own?.horizontalPadding ?? style.horizontalPadding,
    '--chosen': disabled
      ? (own?.fontColorDisabled ?? style.fontColorDisabled)
      : (own?.fontColorEnabled ?? style.fontColorEnabled),
    '--other': own?.colorText ?? style.colorText,
    '--other-opacity': own?.opacity === undefined ? style.opacity : String(own?.opacity),
  });
  const step = ({ key }: KeyboardEvent) => {
    const by = { ArrowUp: 1, ArrowRight: 1, ArrowDown: -1, ArrowLeft: -1 }[key];
    if (by && !disabled) picker.choose(Math.max(amount + by, minCount));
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
        aria-label={`${minCount} – ${maxCount}`}
        aria-valuenow={amount}
        aria-valuemin={minCount}
        aria-valuemax={maxCount}
        aria-disabled={disabled || undefined}
        onKeyDown={step}
        data-testid={self.part('carousel_slider')}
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
              {String(minCount + place)}
            </Text>
          </div>
        ))}
      </div>
    </div>
  );
});

/** A row of equal parts of which one is in the middle. */
function useStrip(chosen: number, count: number, isSideways: boolean, onRest: (place: number) => void) {
  const ref = useRef<HTMLDivElement>(null);
  const [middle, setMiddle] = useState(chosen);
  // Not after every drawing: while a finger moves the strip, other numbers are in the middle, but none is chosen yet.
  useLayoutEffect(() => {
    const strip = ref.current;
    if (!strip || placeOf(strip, count, isSideways) === chosen) return;
    const way = chosen * stepOf(strip, count, isSideways);
    if (isSideways) strip.scrollLeft = isRightToLeft(strip) ? -way : way;
    else strip.scrollTop = way;
  }, [chosen, count, isSideways]);
  return {
    ref,
    middle,
    events: {
      onScroll: () => ref.current && setMiddle(placeOf(ref.current, count, isSideways)),
      onScrollEnd: () => ref.current && onRest(placeOf(ref.current, count, isSideways)),
    },
  };
}

function placeOf(strip: Element, count: number, isSideways: boolean): number {
  const gone = isSideways ? Math.abs(strip.scrollLeft) : strip.scrollTop;
  return Math.round(gone / stepOf(strip, count, isSideways));
}

/** How far it is from one part to the next: no whole number of pixels. */
function stepOf(strip: Element, count: number, isSideways: boolean): number {
  const way = isSideways ? strip.scrollWidth - strip.clientWidth : strip.scrollHeight - strip.clientHeight;
  return way / (count - 1) || 1;
}
