import { type ReactNode, useSyncExternalStore } from 'react';
import { component, type Self } from '../../engine/nodes/component';
import { QuantityDefinition, QuantityLegacyProperties } from './definitions';
import { Message, PickerBox } from './PickerBox';
import { QuantityModel, type QuantityProperties, warningAt } from './quantityModel';
import { Stepper } from './Stepper';
import { nameOf, useModel } from './useModel';

/** How many of a product: each amount is told to the backend. */
export const quantity = component(
  QuantityDefinition,
  (properties, self) => <Quantity key={nameOf(properties)} properties={properties} self={self} />,
  {
    older: {
      record: QuantityLegacyProperties,
      rules: { eventOnWarning: { from: 'warningOnEvent' } },
    },
  },
);

function Quantity({ properties, self }: { properties: QuantityProperties; self: Self }): ReactNode {
  const { picker } = useModel(QuantityModel, properties, self);
  const { semanticLabel, eventOnWarning, warningMessage, errorMessage, size, disabled } = properties;
  const isWarning = useSyncExternalStore(
    picker.subscribe,
    () => warningAt(picker.view().amount, properties) !== undefined,
  );
  return (
    <PickerBox self={self} label={semanticLabel}>
      <Message
        error={errorMessage}
        warning={eventOnWarning ? undefined : warningMessage}
        isWarning={isWarning}
        testId={self.part('warning_message')}
      />
      <Stepper
        picker={picker}
        size={size}
        disabled={disabled}
        minusDisabled={properties.minusDisabled}
        plusDisabled={properties.plusDisabled}
        label={semanticLabel}
        testId={self.part('quantifier')}
      />
    </PickerBox>
  );
}
