import { type MouseEvent, type ReactNode, useId, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { pixelsToRem } from '../../design/fontScale';
import { RangeSliderStyle } from '../../design/styles/choices';
import { InputTextStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound, startValueOf } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { isRightToLeft } from '../../platform/isRightToLeft';
import { real, requiredOrNull } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { roundTo15Digits } from '../../records/values';
import { parseWholeNumber, toLatinDigits } from '../fields/digits';
import { FieldBox } from '../fields/FieldBox';
import { controlAttributes, FieldFrame } from '../fields/FieldFrame';
import { handleEnterKey } from '../fields/keyboard';
import { Text } from '../text/Text';
import { useDelayedSendThroughOutbox } from '../useDelayedSendThroughOutbox';
import { useInput } from '../useInput';
import css from './slider.module.css';
import { useFormValue } from './useFormValue';

/** The range that is initially selected. */
const RangeSliderValue = record('RangeSliderValue', {
  /** The lower value. If null, `min` is used. */
  start: requiredOrNull(bound.real()),
  /** The upper value. If null, `max` is used. */
  end: requiredOrNull(bound.real()),
});

const RangeSliderStyleOverrides = record('RangeSliderStyleOverrides', {
  sliderDotColor: bound.oneOf(color)(),
  sliderInactiveColor: bound.oneOf(color)(),
  sliderActiveColor: bound.oneOf(color)(),
  /** How long to wait after the last movement before `onChanged` runs, in milliseconds. */
  debounceDurationMs: bound.milliseconds(),
});

const RangeSliderDefinition = record('RangeSliderDefinition', {
  ...header,
  /**
   * The name under which the backend receives the range. The range itself is sent as a string such as "{start: 10.0,
   * end: 60.0}".
   */
  formId: startValueOf(bound.text)(''),
  /** The name of the slider for screen readers. */
  semanticLabel: bound.text(),
  /** The lowest value that can be selected. */
  min: bound.real(0),
  /** The highest value that can be selected. */
  max: bound.real(1),
  /** The range that is initially selected. If null, the range reaches from `min` to `max`. */
  initialValue: requiredOrNull(nested(RangeSliderValue)()),
  /** The number of steps between `min` and `max`. With 1, only `min` and `max` can be selected. */
  steps: bound.integer(1),
  /** The label of the field for the lower value. */
  startLabel: bound.text(),
  /** The label of the field for the upper value. */
  endLabel: bound.text(),
  /** A text below the left end of the line, such as "€0". */
  minLabel: bound.text(),
  /** A text below the right end of the line, such as "€100". */
  maxLabel: bound.text(),
  /** The action that runs shortly after the shopper stops moving the slider. If null, nothing runs. */
  onChanged: requiredOrNull(action()),
  /** The action that runs when the shopper submits the form that contains the slider. */
  onSaved: action(),
  styleOverrides: nested(RangeSliderStyleOverrides)(),
});

interface Range {
  readonly start: number;
  readonly end: number;
}

/** A range between two numbers. Shoppers move two dots on a line, or type the numbers. */
export const rangeSlider = component(
  RangeSliderDefinition,
  ({ formId, min, max, steps: requestedSteps, onChanged, onSaved, styleOverrides: overrides, ...labels }, self) => {
    const style = useStyle(RangeSliderStyle, overrides);
    const selection = useInput(
      self,
      (latest): Partial<Range> => latest.initialValue ?? {},
      // The backend expects this format. It is not JSON, because the names have no quotes.
      ({ start = min, end = max }) => ({ [formId]: `{start: ${real.format(start)}, end: ${real.format(end)}}` }),
    );
    const currentRange = (): Range => {
      const { start = min, end = max } = selection.current();
      return { start, end };
    };
    const range = currentRange();
    const scale: Scale = { min, max, steps: Math.max(1, requestedSteps) };

    const debouncedAction = useDelayedSendThroughOutbox(() => selection.run(onChanged, rangeToJson(currentRange())));
    useFormValue(selection.addToRequest, () => onSaved?.({}, rangeToJson(currentRange()), { isFromForm: true }));
    /** Changes the start or the end of the range. Neither can pass the other. */
    const changeRange = (side: keyof Range, number: number) => {
      const { start, end } = currentRange();
      selection.set(side === 'start' ? { start: Math.min(number, end), end } : { start, end: Math.max(number, start) });
      debouncedAction.schedule(style.debounceDurationMs, selection.edit);
    };
    return (
      <fieldset className={css.whole} aria-label={labels.semanticLabel} data-testid={self.root['data-testid']}>
        <div className={`${css.ends} ${cssClass({ marginBottom: style.inputWrapperBottomSpacing })}`}>
          {sides.map((side) => (
            <NumberField
              key={side}
              label={labels[`${side}Label`]}
              sign={fallbackLabels[side]}
              value={range[side]}
              max={max}
              onTyped={(number) => changeRange(side, snapToNearestStep(number, scale))}
              testId={self.partName(`${side}_label`)}
            />
          ))}
        </div>
        <LineWithDots
          range={range}
          currentRange={currentRange}
          scale={scale}
          onChange={changeRange}
          labels={{ start: labels.startLabel, end: labels.endLabel }}
          style={style}
          testId={self.partName('slider')}
        />
        <div
          className={`${css.ends} ${cssClass({ marginTop: style.labelsWrapperTopSpacing, gap: style.labelsSpacing })}`}
        >
          {[labels.minLabel, labels.maxLabel].map((label, index) => (
            <Text
              // biome-ignore lint/suspicious/noArrayIndexKey: there are always two labels
              key={index}
              {...textStyleOfPart(style, 'label')}
              align={index === 0 ? 'start' : 'end'}
            >
              {label}
            </Text>
          ))}
        </div>
      </fieldset>
    );
  },
);

const sides = ['start', 'end'] as const;

/** The line of the slider: the numbers at its ends, and the number of steps between them. */
interface Scale {
  readonly min: number;
  readonly max: number;
  readonly steps: number;
}

/**
 * Returns the position of a number on the line, counted in steps. Shoppers can only select whole steps, but the initial
 * range in the document may begin or end between two steps, for example at 2.5.
 */
function numberToPosition(number: number, { min, max, steps }: Scale): number {
  // If `min` equals `max`, the size of a step would be 0, and the result would be infinite.
  const stepSize = (max - min) / steps || 1;
  const position = Math.min(steps, Math.max(0, (number - min) / stepSize));
  const nearestStep = Math.round(position);
  // Rounding errors are ignored: 2.9999999999999996 is the third step.
  return Math.abs(position - nearestStep) > 0.001 ? position : nearestStep;
}

function stepToNumber(step: number, { min, max, steps }: Scale): number {
  return step === steps ? max : roundTo15Digits(min + (step * (max - min)) / steps, min, max);
}

function snapToNearestStep(number: number, scale: Scale): number {
  return stepToNumber(Math.round(numberToPosition(number, scale)), scale);
}

/**
 * Returns the step to which a dot of the slider moves. The document can place a dot between two steps. From there, a
 * finger moves the dot to the nearest step, and an arrow key moves it to the next step in the direction of the arrow.
 */
function roundToStep(position: number, previousPosition: number, isDragged: boolean): number {
  if (isDragged || Number.isInteger(previousPosition)) return Math.round(position);
  return position > previousPosition ? Math.ceil(previousPosition) : Math.floor(previousPosition);
}

/**
 * Returns the dot that is dragged. If both dots are at the same position, the start dot moves when the shopper drags to
 * a lower number, and the end dot moves when they drag to a higher number.
 */
function findDraggedDot(touchedDot: keyof Range, number: number, { start, end }: Range): keyof Range {
  if (start !== end) return touchedDot;
  return number < start ? 'start' : 'end';
}

interface LineWithDotsProps {
  readonly range: Range;
  /** Returns the latest range. `range` can be older, because it is the range that was last drawn. */
  readonly currentRange: () => Range;
  readonly scale: Scale;
  readonly onChange: (side: keyof Range, number: number) => void;
  /** The labels of the two dots for screen readers: one for the start of the range, and one for its end. */
  readonly labels: Readonly<Record<keyof Range, string | undefined>>;
  readonly style: RangeSliderStyle;
  readonly testId: string | undefined;
}

/** The line with a dot at each end of the range. A tap on the line moves the nearest dot. */
function LineWithDots({ range, currentRange, scale, onChange, labels, style, testId }: LineWithDotsProps): ReactNode {
  const { min, max, steps } = scale;
  const positions = { start: numberToPosition(range.start, scale), end: numberToPosition(range.end, scale) };
  /**
   * The dot that is being dragged. "any" means that the shopper touches the slider but hasn't moved a dot yet.
   * Undefined if no finger is down.
   */
  const draggedDot = useRef<keyof Range | 'any'>(undefined);
  const endDrag = () => {
    draggedDot.current = undefined;
  };
  const moveDot = (dot: keyof Range, position: number) => {
    const isDragged = draggedDot.current !== undefined;
    const number = stepToNumber(roundToStep(position, positions[dot], isDragged), scale);
    if (draggedDot.current === 'any') draggedDot.current = findDraggedDot(dot, number, currentRange());
    // If no dot is being dragged, the change comes from an arrow key, which moves the focused dot.
    onChange(draggedDot.current ?? dot, number);
  };
  const moveNearestDot = (event: MouseEvent<HTMLElement>) => {
    const number = snapToNearestStep(min + pressedFraction(event) * (max - min), scale);
    const isNearerToStart = Math.abs(number - range.start) < Math.abs(number - range.end);
    onChange(isNearerToStart ? 'start' : 'end', number);
  };
  const lineClass = cssClass({
    '--dot': style.sliderDotColor,
    '--line': style.sliderInactiveColor,
    '--chosen-line': style.sliderActiveColor,
    '--track': style.trackHeight,
  });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keyboards and screen readers move the dots
    // biome-ignore lint/a11y/useKeyWithClickEvents: keyboards and screen readers move the dots
    <div
      onClick={(event) => {
        if (event.target === event.currentTarget) moveNearestDot(event);
      }}
      onPointerDown={() => {
        draggedDot.current = 'any';
      }}
      onPointerUp={endDrag}
      onPointerCancel={endDrag}
      className={`${css.range} ${lineClass}`}
      style={{ '--start': positions.start / steps, '--end': positions.end / steps } as object}
      data-testid={testId}
    >
      {sides.map((side) => (
        <input
          key={side}
          type="range"
          // If both dots are at the right end, only the start of the range can still move. So its dot must be on top.
          className={`${css.slider} ${side === 'start' && range.start > (min + max) / 2 ? css.above : ''}`}
          aria-label={labels[side] ?? fallbackLabels[side]}
          aria-valuetext={range[side].toFixed(0)}
          min={0}
          max={steps}
          step={Number.isInteger(positions[side]) ? 1 : 'any'}
          value={positions[side]}
          onChange={({ target }) => moveDot(side, target.valueAsNumber)}
        />
      ))}
    </div>
  );
}

/** Texts for screen readers if the document has no labels. Symbols need no translation. */
const fallbackLabels = { start: '≥', end: '≤' } as const;

interface NumberFieldProps {
  readonly label: string | undefined;
  readonly sign: string;
  readonly value: number;
  readonly max: number;
  /** Called when the shopper has typed a number and leaves the field. */
  readonly onTyped: (number: number) => void;
  readonly testId: string | undefined;
}

function NumberField({ label, sign, value, max, onTyped, testId }: NumberFieldProps): ReactNode {
  const { inputTextWidth, inputTextSize } = useStyle(RangeSliderStyle);
  const style = useStyle(InputTextStyle);
  const id = useId();
  const [typed, setTyped] = useState<string>();
  const shown = value.toFixed(0);
  return (
    <FieldFrame id={id} label={label} className={cssClass({ width: pixelsToRem(inputTextWidth) })} testId={testId}>
      <FieldBox
        borderColors={{
          normal: style.enabledBorderColor,
          focused: style.defaultTextColor,
          error: style.errorBorderColor,
        }}
        styles={{
          minHeight: inputTextSize === 'large' ? style.boxSizeLarge : style.boxSizeMedium,
          paddingInline: style.shortContentPadding,
          borderWidth: style.borderWidth,
          borderRadius: style.borderRadius,
          background: style.backgroundColor,
          color: style.defaultTextColor,
          fontFamily: style.defaultTextFontFamily,
          fontSize: style.defaultTextFontSize,
        }}
      >
        <input
          {...controlAttributes(id, {})}
          inputMode="numeric"
          autoComplete="off"
          enterKeyHint="done"
          aria-label={label ? undefined : sign}
          value={typed ?? shown}
          onChange={({ target: { value } }) => {
            const number = parseWholeNumber(value);
            const isNumberOrEmpty = number !== undefined || value === '';
            if (!isNumberOrEmpty) return;
            const isTooHigh = number !== undefined && number > max;
            setTyped(isTooHigh ? String(Math.trunc(max)) : toLatinDigits(value));
          }}
          onKeyDown={handleEnterKey}
          onBlur={() => {
            if (typed && typed !== shown) onTyped(parseWholeNumber(typed) ?? value);
            setTyped(undefined);
          }}
        />
      </FieldBox>
    </FieldFrame>
  );
}

/** The distance from each end of the line to the nearest step: half the width of a dot. */
const outerStepInsetPx = 22;

/** Returns where on the line the shopper has pressed, from 0 (the first step) to 1 (the last step). */
function pressedFraction({ currentTarget: line, clientX }: MouseEvent<HTMLElement>): number {
  const { left, width } = line.getBoundingClientRect();
  const fraction = (clientX - left - outerStepInsetPx) / (width - 2 * outerStepInsetPx);
  return isRightToLeft(line) ? 1 - fraction : fraction;
}

function rangeToJson({ start, end }: Range): string {
  return `{"start":${real.format(start)},"end":${real.format(end)}}`;
}
