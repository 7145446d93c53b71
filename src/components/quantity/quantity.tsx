/*
 * Draws a minus button, a number field and a plus button for the amount of a product, with a
 * message for errors and warnings. The remembered model holds the amount and is shared with
 * `AmountStepper`, which changes it. The component subscribes to the same model to decide whether
 * the amount needs a warning. Documents in the older format are described by a record of their
 * own.
 */
import { type ReactNode, useSyncExternalStore } from 'react';
import { action } from '../../engine/actions/records';
import { component, type Self } from '../../engine/nodes/component';
import { boolean, integer, mapOf, required, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { LegacyIconProperties } from '../convertOlder';
import { AmountStepper } from './AmountStepper';
import { QuantityDefinition } from './definitions';
import { PickerBox, PickerMessage } from './PickerBox';
import { findWarningForAmount, QuantityModel, type QuantityProperties } from './quantityModel';
import { createPickerId, useRememberedPickerModel } from './usePickerModel';

const QuantityLegacyProperties = record('QuantityLegacyProperties', {
  identifier: required(text()),
  hType: required(text()),
  /** Has no effect. */
  additionalInfo: mapOf(text)(),
  initialValue: integer(),
  suggestValue: integer(),
  start: required(integer()),
  end: required(integer()),
  limit: boolean(false),
  warningValue: integer(),
  warningMessage: text(),
  warningIcon: nested(LegacyIconProperties)(),
  maxValueMessage: text(),
  warningOnEvent: boolean(false),
  warningColor: text('start'),
  crossAxisAlignment: text('start'),
  onChanged: action(),
  onBlur: action(),
  onWarning: action(),
  enableBlur: boolean(false),
  initialValidation: boolean(false),
  disabled: boolean(false),
  keepAlive: boolean(false),
  semanticLabel: text(),
});

/** A picker for the amount of a product. Each new amount is sent to the backend. */
export const quantity = component(
  QuantityDefinition,
  (properties, self) => <Quantity key={createPickerId(properties)} properties={properties} self={self} />,
  {
    older: {
      record: QuantityLegacyProperties,
      rules: { eventOnWarning: { from: 'warningOnEvent' } },
    },
  },
);

/**
 * This is a component of its own so that `quantity` can give it a key. When the id from
 * `createPickerId` changes, React discards the state of the old picker and starts a new one.
 */
function Quantity({ properties, self }: { properties: QuantityProperties; self: Self }): ReactNode {
  const { picker } = useRememberedPickerModel(QuantityModel, properties, self);
  const { semanticLabel, eventOnWarning, warningMessage, errorMessage, size, disabled, initialValidation } = properties;
  const shouldShowWarning = () => {
    const { amount, isChanged } = picker.view();
    // The initial amount is only checked if `initialValidation` is true.
    const isChecked = isChanged || initialValidation;
    // With a warning from 2 on, an initial amount of 2 shows none. After a change to 1 and back to
    // 2, the warning appears.
    return isChecked && findWarningForAmount(amount, properties) !== undefined;
  };
  // The function returns a boolean, so new amounts redraw this component only when the warning
  // appears or disappears.
  const showsWarning = useSyncExternalStore(picker.subscribe, shouldShowWarning);
  return (
    <PickerBox self={self} label={semanticLabel}>
      <PickerMessage
        error={errorMessage}
        // With `eventOnWarning`, no warning is shown here: the document's `onWarning` action receives the warning and
        // shows it.
        warning={eventOnWarning ? undefined : warningMessage}
        showsWarning={showsWarning}
        testId={self.partName('warning_message')}
      />
      <AmountStepper
        picker={picker}
        size={size}
        disabled={disabled}
        minusDisabled={properties.minusDisabled}
        plusDisabled={properties.plusDisabled}
        label={semanticLabel}
        testId={self.partName('quantifier')}
      />
    </PickerBox>
  );
}
