import { cssClass } from '../../design/cssClass';
import { SliderStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { real, required, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { roundTo15Digits } from '../../records/values';
import { IconButton } from '../buttons/IconButton';
import { useInput } from '../useInput';
import css from './slider.module.css';

const SliderDefinition = record('SliderDefinition', {
  ...header,
  /** The highest value. The lowest is 0, and the slider always starts there. */
  range: required(bound.integer()),
  /** The number of steps between 0 and the highest value. With 1, only 0 and the highest value can be selected. */
  steps: bound.integer(1),
  /** The name of the slider for screen readers. */
  semanticLabel: bound.text(),
  /** The text of the minus button for screen readers. */
  semanticMinus: bound.text(),
  /** The text of the plus button for screen readers. */
  semanticPlus: bound.text(),
  /** The action that runs on every change. If null, nothing runs. */
  onChanged: requiredOrNull(action()),
});

/** A slider for a number from 0 up, with a "minus" and a "plus" button. */
export const slider = component(
  SliderDefinition,
  ({ range, steps: requestedSteps, semanticLabel, semanticMinus, semanticPlus, onChanged }, self) => {
    const style = useStyle(SliderStyle);
    const choice = useInput(
      self,
      () => 0,
      (chosen) => ({ value: real.format(Math.min(chosen, range)) }),
    );
    const steps = Math.max(1, requestedSteps);
    const step = range / steps || 1;
    const value = Math.min(choice.current(), range);
    const changeValue = (newValue: number) => {
      const exactValue = roundTo15Digits(newValue, range);
      choice.set(exactValue);
      choice.run(onChanged, real.format(exactValue));
    };
    // If a step would stop less than 1 before either end of the slider, go all the way to the end.
    const lowerValue = value - step < 1 ? 0 : value - step;
    const higherValue = value + step > range - 1 ? range : value + step;
    const lineClass = cssClass({
      '--dot': style.sliderDotColor,
      '--line': style.sliderLineColor,
      '--track': style.trackHeight,
      marginBottom: style.heightSpaceButtonSlider,
    });
    const iconButtonProps = {
      variant: 'inherit',
      styleOverrides: { iconColor: style.iconColor, iconColorDisabled: style.iconColorDisabled },
    } as const;
    return (
      <div className={css.whole} data-testid={self.root['data-testid']}>
        <input
          type="range"
          className={`${css.slider} ${lineClass}`}
          aria-label={semanticLabel ?? `0 – ${range}`}
          aria-valuetext={String(value)}
          // The `<input>` counts steps, because some step sizes, such as 10 / 3, have no exact value.
          min={0}
          max={steps}
          value={Math.round(value / step)}
          onChange={({ target }) => changeValue(target.valueAsNumber === steps ? range : target.valueAsNumber * step)}
          data-testid={self.partName('slider')}
        />
        <div className={css.buttons}>
          <IconButton
            {...iconButtonProps}
            icon={{ name: style.leftIcon, family: style.iconFontFamilyLeft }}
            label={semanticMinus ?? '−'}
            onTap={value > 0 ? () => changeValue(lowerValue) : undefined}
            testId={self.partName('minus_button')}
          />
          <IconButton
            {...iconButtonProps}
            icon={{ name: style.rightIcon, family: style.iconFontFamilyRight }}
            label={semanticPlus ?? '+'}
            onTap={value < range ? () => changeValue(higherValue) : undefined}
            testId={self.partName('plus_button')}
          />
        </div>
      </div>
    );
  },
);
