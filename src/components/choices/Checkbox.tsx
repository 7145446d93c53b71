import { type ReactNode, type RefObject, useId, useRef, useState } from 'react';
import { cssClass } from '../../design/cssClass';
import { CheckboxFieldStyle } from '../../design/styles/choices';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import { color } from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header, node } from '../../engine/nodes/node';
import { partName } from '../../engine/nodes/partName';
import { boolean, integer, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { useFormField } from '../fields/useFormField';
import { iconPropsFromTheme } from '../pictures/Icon';
import { Text } from '../text/Text';
import { useInput } from '../useInput';
import { ErrorLine, errorAttributes } from './ErrorLine';
import { InputRow } from './InputRow';
import css from './inputs.module.css';

/** Colours for check boxes. They have no effect, because check boxes always have the colours of the theme. */
const CheckboxStyleOverrides = record('CheckboxStyleOverrides', {
  enabledTextColor: bound.oneOf(color)(),
  disabledTextColor: bound.oneOf(color)(),
  rippleColor: bound.oneOf(color)(),
  checkColor: bound.oneOf(color)(),
  enabledColor: bound.oneOf(color)(),
  disabledColor: bound.oneOf(color)(),
  errorColor: bound.oneOf(color)(),
  iconErrorColor: bound.oneOf(color)(),
  textErrorColor: bound.oneOf(color)(),
});

const CheckboxDefinition = record('CheckboxDefinition', {
  ...header,
  /** The label. A tap on the label also changes the box. */
  text: bound.text(''),
  /** The name under which the value is sent to the backend. The value is "true" or "false". */
  formId: bound.text(''),
  /** Whether the box is initially checked. */
  initialValue: bound.boolean(false),
  /** If false, shoppers can't change the box. */
  enabled: bound.boolean(true),
  /**
   * If true, the box has a third state: neither checked nor unchecked. A tap on a checked box leads to this state,
   * which is sent as "null".
   */
  tristate: bound.boolean(false),
  /** The error message if the box isn't checked. If this text is set, the box is required. */
  requireText: bound.text(),
  /** The action that runs on every change. */
  onChanged: action(),
  /** The action that runs after `onChanged` when the box was checked. */
  onChecked: action(),
  /** The action that runs after `onChanged` when the box was unchecked. */
  onUnchecked: action(),
  /** The text for screen readers. Default: the label. */
  semanticLabel: bound.text(),
  /** Has no effect: check boxes always have the colours of the theme. */
  styleOverrides: nested(CheckboxStyleOverrides)(),
  /** The maximum number of lines of the label. */
  maxLines: bound.integer(5),
});

const CheckboxLegacyProperties = record('CheckboxLegacyProperties', {
  formId: text(''),
  label: node(),
  initialValue: boolean(false),
  enabled: boolean(true),
  requireText: text(),
  color: text(),
  backgroundColor: text(),
  onChanged: action(),
  semanticLabel: text(),
  maxLines: integer(),
});

interface CheckboxProps {
  /** Undefined if the box is neither checked nor unchecked. */
  readonly value: boolean | undefined;
  readonly onPress: () => void;
  readonly disabled?: boolean | undefined;
  readonly label?: string | undefined;
  /** An error message below the label. Without a label it is not shown. */
  readonly error?: string | undefined;
  readonly maxLines?: number | undefined;
  /** The text for screen readers. Default: the label. */
  readonly semanticLabel?: string | undefined;
  readonly inputRef?: RefObject<HTMLInputElement | null> | undefined;
  readonly testId?: string | undefined;
}

/** A check box with its label and an error message. */
export function Checkbox({
  value,
  onPress,
  disabled,
  label,
  error,
  inputRef,
  testId,
  ...props
}: CheckboxProps): ReactNode {
  const style = useStyle(CheckboxFieldStyle);
  const errorId = useId();
  const fillColor = disabled ? style.disabledColor : style.enabledColor;
  const box = (
    <input
      type="checkbox"
      ref={(input) => {
        if (input) input.indeterminate = value === undefined;
        if (inputRef) inputRef.current = input;
      }}
      className={`${css.check} ${cssClass({
        '--size': style.checkboxSize,
        '--round': style.round,
        '--mark': style.checkColor,
        '--fill': fillColor,
        '--edge': error ? style.errorColor : fillColor,
      })}`}
      checked={value === true}
      disabled={disabled}
      onChange={onPress}
      aria-label={props.semanticLabel ?? label}
      {...errorAttributes(errorId, error)}
      data-testid={label ? partName(testId, 'checkbox') : testId}
    />
  );
  if (!label) return box;
  return (
    <InputRow input={box} gap={style.leftLabelPadding} testId={testId}>
      <Text
        maxLines={props.maxLines}
        textOverflow="ellipsis"
        color={disabled ? style.disabledTextColor : style.enabledTextColor}
        fontFamily={style.textLabelFontFamily}
        fontSize={style.textLabelFontSize}
        lineHeight={style.textLineHeight}
        testId={partName(testId, 'label')}
      >
        {label}
      </Text>
      <ErrorLine
        id={errorId}
        icon={{ ...iconPropsFromTheme(style.errorIcon), size: style.iconSize, color: style.iconColor }}
        gap={style.spaceBetweenIconAndText}
        padding={style.topErrorPadding}
        textProps={{
          ...textStyleOfPart(style, 'textError'),
          maxLines: 2,
          textOverflow: 'ellipsis',
        }}
        testId={partName(testId, 'label_error_container')}
      >
        {error}
      </ErrorLine>
    </InputRow>
  );
}

export const checkbox = component(
  CheckboxDefinition,
  ({ text, formId, enabled, tristate, requireText, maxLines, semanticLabel, ...actions }, self) => {
    const choice = useInput(
      self,
      (latest): boolean | undefined => latest.initialValue,
      // The backend expects "null" for a box that is neither checked nor unchecked.
      (chosen) => ({ [formId]: String(chosen ?? null) }),
    );
    const [mayShowError, setMayShowError] = useState(false);
    const input = useRef<HTMLInputElement>(null);
    const value = choice.current();
    // A disabled box has no error, because the shopper couldn't correct it.
    const isMissing = () => enabled && requireText !== undefined && choice.current() === false;
    useFormField({
      get element() {
        return input.current;
      },
      isValid: () => !isMissing(),
      showOrHideError: () => setMayShowError(true),
      addValueToRequest() {
        if (enabled) choice.addToRequest();
      },
    });
    const press = () => {
      const next = tristate ? nextOfThreeStates(value) : !value;
      choice.set(next);
      setMayShowError(true);
      choice.run(actions.onChanged, String(next === true));
      if (next !== undefined) choice.run(next ? actions.onChecked : actions.onUnchecked, String(next), {});
    };
    return (
      <Checkbox
        value={value}
        onPress={press}
        disabled={!enabled}
        label={text}
        error={mayShowError && isMissing() ? requireText : undefined}
        maxLines={maxLines}
        semanticLabel={semanticLabel}
        inputRef={input}
        testId={self.root['data-testid']}
      />
    );
  },
  {
    older: {
      record: CheckboxLegacyProperties,
      rules: {
        text: { from: 'label.parameters.text', as: convertOlder.text },
        'styleOverrides.enabledColor': { from: 'color', as: convertOlder.color, wins: true },
      },
    },
  },
);

/** Returns the next state in the order "unchecked" (false), "checked" (true), "neither" (undefined). */
function nextOfThreeStates(value: boolean | undefined): boolean | undefined {
  if (value === undefined) return false;
  return value ? undefined : true;
}
