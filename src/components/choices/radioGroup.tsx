import { useId } from 'react';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header, keyText } from '../../engine/nodes/node';
import { listOf, present, required } from '../../records/kinds';
import { record } from '../../records/record';
import { useInput } from '../input';
import css from './inputs.module.css';
import { Radio } from './Radio';
import { useSaved } from './useSaved';

const RadioGroupItem = record('RadioGroupItem', {
  ...header,
  /** Without effect: the group has the value that is chosen. */
  selectedValue: present(bound.name()),
  label: required(bound.text()),
  value: required(bound.name()),
  onChanged: action(),
  errorMessage: bound.text(''),
});

const RadioGroupDefinition = record('RadioGroupDefinition', {
  ...header,
  radios: required(listOf(RadioGroupItem)()),
  groupValue: bound.name(''),
  formId: bound.text(),
  onChanged: action(),
  onSaved: action(),
  /** What screen readers call the group. */
  semanticLabel: bound.text(),
});

export const radioGroup = component(
  RadioGroupDefinition,
  ({ radios, formId, onChanged, onSaved, semanticLabel }, self) => {
    const valuesOf = (value: string) => (formId === undefined ? {} : { [formId]: value });
    /** The backend may have taken away what was chosen. */
    const offered = (value: string) => (radios.some((radio) => radio.value === value) ? value : '');
    const choice = useInput(
      self,
      (now) => now.groupValue,
      (value) => ({ [formId ?? '']: offered(value), value: offered(value) }),
    );
    const group = useId();
    useSaved(
      () => {
        if (formId !== undefined) choice.save();
      },
      () => {
        const value = offered(choice.current());
        onSaved?.(valuesOf(value), value, { isFromForm: true });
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
              choice.run(onChanged, radio.value, valuesOf(radio.value));
            }}
            label={radio.label}
            error={radio.errorMessage}
            testId={keyText(radio) ?? self.part(String(index))}
          />
        ))}
      </div>
    );
  },
);
