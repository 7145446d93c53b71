import { type ReactNode, useId, useSyncExternalStore } from 'react';
import { cssClass } from '../../design/cssClass';
import { iconSize } from '../../design/enumerations';
import { InputTextAreaStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { textStyleOfPart } from '../../design/textStyleOfPart';
import {
  border,
  color,
  fontFamily,
  fontSize,
  fontWeight,
  lineHeight,
  radius,
  type SpaceToken,
} from '../../design/tokens';
import { action } from '../../engine/actions/records';
import { component } from '../../engine/nodes/component';
import { bound } from '../../engine/nodes/fields';
import { header } from '../../engine/nodes/node';
import { nested, record } from '../../records/record';
import { convertOlder } from '../convertOlder';
import { Text } from '../text/Text';
import { TextFieldProperties } from './definitions';
import { FieldBox } from './FieldBox';
import { controlAttributes, FieldFrame, type FieldTextStyles } from './FieldFrame';
import { splitIntoCharacters } from './formatters';
import css from './inputTextArea.module.css';
import { keyboardAttributes } from './keyboard';
import type { TextFieldModel } from './textFieldModel';
import { useFieldInFormRequestsAndState } from './useFieldInFormRequestsAndState';

const InputTextAreaStyleOverrides = record('InputTextAreaStyleOverrides', {
  inputTextAreaLabelTextErrorFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaLabelTextErrorFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelTextErrorFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaLabelTextErrorLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelTextErrorColor: bound.oneOf(color)(),
  inputTextAreaLabelErrorIconName: bound.text(),
  inputTextAreaLabelErrorIconColor: bound.oneOf(color)(),
  inputTextAreaLabelErrorIconSize: bound.oneOf(iconSize)(),
  /** Has no effect. */
  inputTextAreaLabelErrorIconTextFontSize: bound.oneOf(fontSize)(),
  /** Has no effect. */
  inputTextAreaLabelErrorIconTextLineHeight: bound.oneOf(lineHeight)(),
  /** Has no effect. */
  inputTextAreaLabelErrorIconTextColor: bound.oneOf(color)(),
  inputTextAreaLabelTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelTextFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaLabelTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelTextColor: bound.oneOf(color)(),
  inputTextAreaLabelTextOptionalTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaLabelTextOptionalTextFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaLabelTextOptionalTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaLabelTextOptionalTextColor: bound.oneOf(color)(),
  inputTextAreaTextFieldCounterFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldCounterLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldCounterColor: bound.oneOf(color)(),
  inputTextAreaTextFielTextBorderColor: bound.oneOf(color)(),
  inputTextAreaTextFielTextBorderColorError: bound.oneOf(color)(),
  inputTextAreaTextFielTextFocusedBorderColor: bound.oneOf(color)(),
  inputTextAreaTextFielTextBorderRadius: bound.oneOf(radius)(),
  /** The width of the border. */
  inputTextAreaTextFielTextBorderSide: bound.oneOf(border)(),
  /** The maximum number of visible lines. The field grows up to this height, and a longer text scrolls. */
  maxLines: bound.integer(),
  /** How many lines the field shows while it is empty. */
  minLines: bound.integer(),
  inputTextAreaTextFieldFillColor: bound.oneOf(color)(),
  inputTextAreaTextFieldPlaceholderFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaTextFieldPlaceholderFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldPlaceholderFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaTextFieldPlaceholderLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldPlaceholderColor: bound.oneOf(color)(),
  inputTextAreaTextFieldHintTextFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaTextFieldHintTextFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldHintTextFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaTextFieldHintTextLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldHintTextColor: bound.oneOf(color)(),
  inputTextAreaTextFieldContentFontFamily: bound.oneOf(fontFamily)(),
  inputTextAreaTextFieldContentFontSize: bound.oneOf(fontSize)(),
  inputTextAreaTextFieldContentFontWeight: bound.oneOf(fontWeight)(),
  inputTextAreaTextFieldContentLineHeight: bound.oneOf(lineHeight)(),
  inputTextAreaTextFieldContentColor: bound.oneOf(color)(),
});

const InputTextAreaDefinition = record('InputTextAreaDefinition', {
  ...header,
  /** The maximum number of characters. Shoppers can't type more. */
  maxCharacter: bound.integer(),
  /** The label above the field. */
  label: bound.text(),
  /** A help text below the label. */
  hintText: bound.text(),
  /** A text that is shown while the field is empty. */
  placeholder: bound.text(),
  /** If false, the `optionalText` is shown after the label. Even if true, shoppers can leave the field empty. */
  isRequired: bound.boolean(true),
  /** Shows how many characters have been typed. Only has an effect together with `maxCharacter`. */
  counter: bound.boolean(false),
  /**
   * An error message from the backend. The message stays when the shopper changes the text. To remove the message, send
   * the field without it, or change the state that `errorText` is bound to.
   */
  errorText: bound.text(),
  /** If true, shoppers can't change the text. */
  disabled: bound.boolean(false),
  /** The action that runs on every change of the text. */
  onChanged: action(),
  /** The action that runs when the shopper submits the form that contains the field. */
  onSaved: action(),
  /** The action that runs when the shopper enters or leaves the field. The backend receives the text of the field. */
  onFocusChange: action(),
  /** A text after the label if `isRequired` is false, such as "optional". */
  optionalText: bound.text(),
  /** The initial text. */
  initialValue: bound.text(),
  /** The name under which the text is sent to the backend. */
  formId: bound.text(''),
  /** If false, emojis are removed while the shopper types, and so are some special characters, such as "€" and "™". */
  allowEmoji: bound.boolean(false),
  styleOverrides: nested(InputTextAreaStyleOverrides)(),
});

/** A text field with several lines. It grows with its text. */
export const inputTextArea = component(
  InputTextAreaDefinition,
  (properties, self) => {
    const { label, hintText: hint, errorText: error, disabled, placeholder, formId, maxCharacter } = properties;
    const style = useStyle(InputTextAreaStyle, properties.styleOverrides);
    const id = useId();
    const textField = useFieldInFormRequestsAndState(self, {
      initialTextProperty: 'initialValue',
      allowEmoji: properties.allowEmoji,
      maxLength: maxCharacter,
      toRequestValues: (text) => ({ [formId]: text }),
      onTyped: (field) => field.runActionWithText(properties.onChanged),
      onSaved: (text) => properties.onSaved?.(undefined, text, { isFromForm: true }),
      onFocusChange: (hasFocus, { value }) =>
        value.run(properties.onFocusChange, String(hasFocus), undefined, { isTyped: true }),
    });
    const least = style.minLines ?? style.maxLines ?? 1;
    return (
      <FieldFrame
        id={id}
        label={label}
        hint={hint}
        error={error}
        optionalText={properties.isRequired ? undefined : properties.optionalText}
        textStyles={readTextStyles(style)}
        testId={self.root['data-testid']}
        labelTestId={self.partName('label')}
      >
        <FieldBox
          borderColors={{
            normal: style.inputTextAreaTextFielTextBorderColor,
            focused: style.inputTextAreaTextFielTextFocusedBorderColor,
            error: style.inputTextAreaTextFielTextBorderColorError,
          }}
          styles={{
            ...paddingOnAllSides(style.inputTextAreaTextFielTextInputContentPadding),
            borderWidth: style.inputTextAreaTextFielTextBorderSide,
            borderRadius: style.inputTextAreaTextFielTextBorderRadius,
            background: style.inputTextAreaTextFieldFillColor,
            ...textStyleOfPart(style, 'inputTextAreaTextFieldContent'),
            ...(disabled && { color: 'qx-color-interface-label-secondary' }),
            '--placeholder': style.inputTextAreaTextFieldPlaceholderColor,
            '--placeholder-weight': style.inputTextAreaTextFieldPlaceholderFontWeight,
            '--placeholder-family': style.inputTextAreaTextFieldPlaceholderFontFamily,
            '--placeholder-size': style.inputTextAreaTextFieldPlaceholderFontSize,
            '--placeholder-height': style.inputTextAreaTextFieldPlaceholderLineHeight,
          }}
          testId={self.partName('field')}
        >
          <textarea
            {...controlAttributes(id, { hint, error })}
            {...keyboardAttributes[style.inputTextAreaTextFieldKeyboardType]}
            ref={textField.attach}
            className={`${css.area} ${cssClass({ '--least': String(least), '--most': String(style.maxLines ?? 1000) })}`}
            rows={Math.max(least, 3)}
            name={formId || undefined}
            placeholder={placeholder}
            aria-label={label ? undefined : (placeholder ?? hint)}
            disabled={disabled}
          />
        </FieldBox>
        {properties.counter && maxCharacter !== undefined && (
          <CharacterCounter textField={textField} maxCharacters={maxCharacter} style={style} />
        )}
      </FieldFrame>
    );
  },
  {
    older: {
      record: TextFieldProperties,
      rules: {
        maxCharacter: { from: 'maxLength' },
        placeholder: { from: 'placeHolder' },
        disabled: { from: 'enabled', as: convertOlder.negate },
        onChanged: { from: 'action' },
      },
    },
  },
);

function paddingOnAllSides(space: SpaceToken) {
  return { '--pad-top': space, '--pad-bottom': space, '--pad-start': space, '--pad-end': space };
}

interface CharacterCounterProps {
  readonly textField: TextFieldModel;
  readonly maxCharacters: number;
  readonly style: InputTextAreaStyle;
}

function CharacterCounter({ textField, maxCharacters, style }: CharacterCounterProps): ReactNode {
  const text = useSyncExternalStore(textField.subscribe, textField.current);
  return (
    <Text
      {...textStyleOfPart(style, 'inputTextAreaTextFieldCounter')}
      className={cssClass({ paddingBottom: style.inputTextAreaTextFieldCounterBottomSpace })}
      align="end"
    >
      {`${splitIntoCharacters(text).length}/${maxCharacters}`}
    </Text>
  );
}

function readTextStyles(style: InputTextAreaStyle): FieldTextStyles {
  return {
    label: textStyleOfPart(style, 'inputTextAreaLabelText'),
    optional: textStyleOfPart(style, 'inputTextAreaLabelTextOptionalText'),
    hint: textStyleOfPart(style, 'inputTextAreaTextFieldHintText'),
    error: textStyleOfPart(style, 'inputTextAreaLabelTextError'),
    errorColor: style.inputTextAreaLabelTextErrorColor,
    errorIcon: {
      name: style.inputTextAreaLabelErrorIconName,
      size: style.inputTextAreaLabelErrorIconSize,
      color: style.inputTextAreaLabelErrorIconColor,
    },
    iconGap: style.inputTextAreaLabelErrorIconSpaceRight,
    gap: style.inputTextAreaTextFieldTopSpacing,
  };
}
