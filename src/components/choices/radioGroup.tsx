import { useId } from 'react';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { getNodeKey, header } from '../../engine/nodes/node';
import { listOf, required, requiredOrNull } from '../../records/codecs';
import { record } from '../../records/record';
import { useInput } from '../useInput';
import css from './inputs.module.css';
import { Radio } from './Radio';
import { useFormValue } from './useFormValue';

/** One radio button. */
const RadioGroupItem = record('RadioGroupItem', {
  ...header,
  /** Required, but has no effect. Use `groupValue` to select a radio button. */
  selectedValue: requiredOrNull(bound.name()),
  /** The text next to the radio button. */
  label: required(bound.text()),
  /** The value that is sent when this radio button is selected. */
  value: required(bound.name()),
  /** The action that runs when this radio button is selected, before the `onChanged` of the group. */
  onChanged: action(),
  /** An error message below the label. */
  errorMessage: bound.text(''),
});

const RadioGroupDefinition = record('RadioGroupDefinition', {
  ...header,
  /** The radio buttons, from top to bottom. */
  radios: required(listOf(RadioGroupItem)()),
  /** The `value` of the radio button that is initially selected. */
  groupValue: bound.name(''),
  /** The name under which the selected value is sent to the backend. */
  formId: bound.text(),
  /** The action that runs when a radio button is selected. */
  onChanged: action(),
  /** The action that runs when the shopper submits the form that contains the group. */
  onSaved: action(),
  /** The name of the group for screen readers. */
  semanticLabel: bound.text(),
});

export const radioGroup = component(
  RadioGroupDefinition,
  ({ radios, formId, onChanged, onSaved, semanticLabel }, self) => {
    const toRequestValues = (value: string) => (formId === undefined ? {} : { [formId]: value });
    /** If the backend has removed the selected value from the group, an empty text is sent. */
    const valueIfOffered = (value: string) => (radios.some((radio) => radio.value === value) ? value : '');
    const choice = useInput(
      self,
      (latest) => latest.groupValue,
      (value) => ({ [formId ?? '']: valueIfOffered(value), value: valueIfOffered(value) }),
    );
    const group = useId();
    useFormValue(
      () => {
        if (formId !== undefined) choice.addToRequest();
      },
      () => {
        const value = valueIfOffered(choice.current());
        onSaved?.(toRequestValues(value), value, { isFromForm: true });
      },
    );
    return (
      <div role="radiogroup" aria-label={semanticLabel} className={css.group} data-testid={self.root['data-testid']}>
        {radios.map((radio, index) => (
          <Radio
            key={radio.value}
            group={group}
            checked={radio.value === choice.current()}
            onPress={() => {
              choice.set(radio.value);
              choice.run(radio.onChanged, radio.value);
              choice.run(onChanged, radio.value, toRequestValues(radio.value));
            }}
            label={radio.label}
            error={radio.errorMessage}
            testId={getNodeKey(radio) ?? self.partName(String(index))}
          />
        ))}
      </div>
    );
  },
);
