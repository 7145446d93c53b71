import { component } from '../../engine/nodes/component';
import { AmountStepper } from './AmountStepper';
import { QuantifierDefinition } from './definitions';
import { NumberModel } from './numberModel';
import { PickerBox } from './PickerBox';
import { useRememberedPickerModel } from './usePickerModel';

/**
 * A number field between a minus button and a plus button. A tap on a button runs an action of the document, which can
 * change the number. Only typing changes the number directly.
 */
export const quantifier = component(QuantifierDefinition, (properties, self) => {
  const { picker } = useRememberedPickerModel(NumberModel, properties, self);
  const { size, disabled, enableBlur, onBlur, onMinusPressed, onPlusPressed } = properties;
  return (
    <PickerBox self={self}>
      <AmountStepper
        picker={picker}
        size={size}
        disabled={disabled}
        minusDisabled={properties.minusDisabled}
        plusDisabled={properties.plusDisabled}
        actions={{ minus: onMinusPressed, plus: onPlusPressed }}
        onLeave={() => {
          const value = String(picker.view().amount);
          if (enableBlur) onBlur?.({ value }, value);
        }}
        label={properties.semanticLabel}
        testId={self.partName('quantifier')}
      />
    </PickerBox>
  );
});
