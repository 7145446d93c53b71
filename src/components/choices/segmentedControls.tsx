import { useEffect, useEffectEvent, useId, useRef } from 'react';
import { cssClass } from '../../design/cssClass';
import { SegmentedControlsStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound, knownNameOf } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { oneOf } from '../../records/codecs';
import { record } from '../../records/record';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import css from './segmentedControls.module.css';

const SegmentedControlsDefinition = record('SegmentedControlsDefinition', {
  ...header,
  /** The position of the text that is initially selected. */
  initialSelection: knownNameOf(oneOf(['left', 'middle', 'right']))('left'),
  /** The texts, from left to right. If their number changes, the first text is selected. */
  items: bound.texts([]),
  /**
   * The action that runs when the shopper selects another item. The backend receives the item's text as `selectedItem`.
   */
  onChanged: action(),
  /** The name of the group for screen readers. */
  semanticLabel: bound.text(),
});

/** A row of texts of which one is selected, such as "Day" and "Week". */
export const segmentedControls = component(SegmentedControlsDefinition, ({ items, onChanged, semanticLabel }, self) => {
  const style = useStyle(SegmentedControlsStyle);
  const group = useId();
  const selection = useInput(
    self,
    (latest) => selectionToIndex(latest.initialSelection, items.length),
    (index) => ({ selectedItem: items[index] ?? null }),
  );
  const selectedIndex = selection.current();
  const select = (index: number) => {
    selection.set(index);
    selection.run(onChanged, items[index] ?? '');
  };
  useRunOnChange(items.length, () => {
    if (items.length > 0) select(0);
  });
  if (items.length === 0) return null;
  const barClass = cssClass({
    minHeight: style.containerHeight,
    background: style.containerColor,
    borderRadius: style.containerBorderRadius,
    '--count': String(items.length),
    '--time': `${style.transitionDuration}ms`,
    '--thumb': style.indicatorColor,
    '--thumb-radius': style.indicatorBorderRadius,
    '--thumb-shadow': style.indicatorBoxShadow,
  });
  return (
    <div
      role="radiogroup"
      aria-label={semanticLabel}
      className={`${css.bar} ${barClass} ${cssClass({ '--chosen': String(selectedIndex) })}`}
      data-testid={self.root['data-testid']}
    >
      {items.map((item, index) => (
        <label
          // biome-ignore lint/suspicious/noArrayIndexKey: options are selected by their position
          key={index}
          className={`${css.segment} ${cssClass({ paddingInline: style.itemHorizontalSpacing })}`}
          data-testid={self.partName(`item_${index}`)}
        >
          <input
            type="radio"
            name={group}
            className={css.input}
            checked={index === selectedIndex}
            onChange={() => select(index)}
            aria-label={item}
          />
          <Text
            {...textStyleOfPart(style, 'item')}
            maxLines={1}
            align={style.itemTextAlign}
            textOverflow={style.itemTextOverflow}
            color={index === selectedIndex ? style.selectedItemFontColor : style.unselectedItemFontColor}
            testId={self.partName(`text_${index}`)}
          >
            {item}
          </Text>
        </label>
      ))}
    </div>
  );
});

/**
 * Returns the index of the item that "left", "middle" or "right" stands for. If there are more than three items,
 * "right" is the third item.
 */
function selectionToIndex(selection: 'left' | 'middle' | 'right', count: number): number {
  const right = Math.max(0, Math.min(count, 3) - 1);
  return { left: 0, middle: Math.floor(right / 2), right }[selection];
}

/** Calls `onChange` after each render in which the value has changed. */
function useRunOnChange(value: number, onChange: () => void): void {
  const previousValue = useRef(value);
  const handleChange = useEffectEvent(onChange);
  useEffect(() => {
    if (previousValue.current !== value) handleChange();
    previousValue.current = value;
  }, [value]);
}
