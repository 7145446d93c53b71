import { type ReactNode, useId } from 'react';
import { look } from '../../design/look';
import { RadioButtonStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { component } from '../../engine/nodes/component';
import { keyText } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import { RadioGroupDefinition } from './definitions';
import { ErrorLine, useErrorNames } from './ErrorLine';
import { InputRow } from './InputRow';
import css from './inputs.module.css';
import { useSaved } from './useSaved';

interface RadioProps {
  /** The same for all radios of which one can be chosen. */
  readonly group: string;
  readonly checked: boolean;
  /** Called when the chosen one is pressed again, too. */
  readonly onPress: () => void;
  readonly disabled?: boolean | undefined;
  readonly label?: string | undefined;
  readonly error?: string | undefined;
  readonly testId?: string | undefined;
}

/** A radio button with its label. */
export function Radio({ group, checked, onPress, disabled, label, error, testId }: RadioProps): ReactNode {
  const style = useStyle(RadioButtonStyle);
  const { id, names } = useErrorNames(error);
  const color = disabled ? style.disabledColor : error ? style.errorColor : style.enabledColor;
  const radio = (
    <input
      type="radio"
      name={group}
      className={`${css.radio} ${look({ '--size': 20, '--edge': color })}`}
      checked={checked}
      disabled={disabled}
      onClick={onPress}
      // Arrow keys click too, and a press on the chosen one changes nothing.
      onChange={() => {}}
      aria-label={label}
      {...names}
      data-testid={label || error ? partName(testId, 'radio') : testId}
    />
  );
  if (!label && !error) return radio;
  return (
    <InputRow input={radio} gap="qx-space-4" testId={testId}>
      {label && (
        <Text
          maxLines={2}
          textOverflow="ellipsis"
          color={color}
          lineHeight="qx-font-line-height-6"
          testId={partName(testId, 'radio_button_label')}
        >
          {label}
        </Text>
      )}
      <ErrorLine
        id={id}
        icon={{
          code: 62223,
          family: 'MaterialIcons',
          size: 'qx-font-size-1',
          color: 'qx-color-semantic-error-text',
        }}
        gap="qx-space-1"
        padding="qx-space-1"
        letters={{
          maxLines: 2,
          textOverflow: 'ellipsis',
          fontSize: 'qx-font-size-1',
          lineHeight: 'qx-font-line-height-4',
          color: 'qx-color-semantic-error-text',
        }}
        testId={partName(testId, 'radio_button_label_error_container')}
      >
        {error}
      </ErrorLine>
    </InputRow>
  );
}

export const radioGroup = component(RadioGroupDefinition, ({ radios, formId, onChanged, onSaved }, self) => {
  const valuesOf = (value: string) => (formId === undefined ? {} : { [formId]: value });
  const choice = useInput(
    self,
    (now) => now.groupValue,
    (value) => ({ [formId ?? '']: value, value }),
  );
  const group = useId();
  useSaved(() => {
    if (formId !== undefined) choice.save();
    onSaved?.(valuesOf(choice.current()), choice.current(), { isFromForm: true });
  });
  return (
    <div role="radiogroup" className={css.group} data-testid={self.root['data-testid']}>
      {radios.map((radio, index) => (
        <Radio
          key={radio.value}
          group={group}
          checked={radio.value === choice.current()}
          onPress={() => {
            choice.set(radio.value);
            radio.onChanged?.(choice.sent(), radio.value);
            onChanged?.(valuesOf(radio.value), radio.value);
          }}
          label={radio.label}
          error={radio.errorMessage}
          testId={keyText(radio) ?? self.part(String(index))}
        />
      ))}
    </div>
  );
});
