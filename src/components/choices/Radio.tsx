import { type ReactNode, useId } from 'react';
import { cssClass } from '../../design/cssClass';
import { RadioButtonStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { partName } from '../../engine/nodes/partName';
import { Text } from '../text/Text';
import { ErrorLine, errorAttributes } from './ErrorLine';
import { InputRow } from './InputRow';
import css from './inputs.module.css';

interface RadioProps {
  /** The name that all radio buttons of a group share. */
  readonly group: string;
  readonly checked: boolean;
  /** Called when the radio button is pressed, even if it is already selected. */
  readonly onPress: () => void;
  readonly disabled?: boolean | undefined;
  readonly label?: string | undefined;
  readonly error?: string | undefined;
  readonly testId?: string | undefined;
}

/** A radio button with its label and an error message. */
export function Radio({ group, checked, onPress, disabled, label, error, testId }: RadioProps): ReactNode {
  const style = useStyle(RadioButtonStyle);
  const errorId = useId();
  const enabledColor = error ? style.errorColor : style.enabledColor;
  const color = disabled ? style.disabledColor : enabledColor;
  const radio = (
    <input
      type="radio"
      name={group}
      className={`${css.radio} ${cssClass({ '--size': 20, '--edge': color })}`}
      checked={checked}
      disabled={disabled}
      onClick={onPress}
      // React requires `onChange`, but browsers send no "change" event when the selected radio button is pressed again.
      // `onClick` handles all presses, including those of arrow keys.
      onChange={() => {}}
      aria-label={label}
      {...errorAttributes(errorId, error)}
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
        id={errorId}
        icon={{
          code: 62223,
          family: 'MaterialIcons',
          size: 'qx-font-size-1',
          color: 'qx-color-semantic-error-text',
        }}
        gap="qx-space-1"
        padding="qx-space-1"
        textProps={{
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
