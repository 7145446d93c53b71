import { type ReactNode, useId, useLayoutEffect, useState } from 'react';
import { InputTextStyle } from '../../design/styles/inputs';
import { useStyle } from '../../design/ThemeScope';
import { component, type Self, useNodeScope } from '../../engine/nodes/component';
import { toReadableTextOrEmpty } from '../../engine/nodes/convert';
import { NodeView } from '../../engine/nodes/NodeView';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { UnstyledButton } from '../buttons/UnstyledButton';
import { Icon, iconPropsFromDocument } from '../pictures/Icon';
import { useProductValue } from '../text/providedValues';
import { Text } from '../text/Text';
import { InputTextDefinition } from './definitions';
import { FieldBox } from './FieldBox';
import { controlAttributes, FieldFrame } from './FieldFrame';
import { readFieldLabelAndMessageStyles } from './fieldTextStyles';
import css from './inputText.module.css';
import { handleEnterKey, keyboardAttributes, toEnterKeyHint } from './keyboard';
import { chooseInputComponent, olderInputText } from './olderInputText';
import type { TextFieldModel, TextRules } from './textFieldModel';
import { useFieldInFormRequestsAndState } from './useFieldInFormRequestsAndState';

type Properties = Resolved<RecordOf<typeof InputTextDefinition>>;

/** A text field with one line. */
export const inputText = component(
  InputTextDefinition,
  (properties, self) => {
    const { label, hintText: hint, enabled, obscure, placeHolder } = properties;
    const overrides = properties.styleOverrides;
    const style = useStyle(InputTextStyle, overrides);
    const id = useId();
    const textField = useInputTextModel(properties, self);
    const [isHidden, setHidden] = useState(true);
    const error = textField.shownError || properties.errorText;
    const labelColor = enabled ? style.enabledLabelColor : style.disabledLabelColor;
    const textStyles = readFieldLabelAndMessageStyles(
      overrides?.inputTextLabelStyleOverrides ?? style.inputLabelStyleOverrides,
    );
    const toggle = isHidden ? properties.showPasswordText : properties.hidePasswordText;
    return (
      <FieldFrame
        id={id}
        label={label}
        hint={hint}
        error={error}
        optionalText={properties.isRequired ? undefined : properties.optionalText}
        textStyles={{ ...textStyles, label: { ...textStyles.label, color: labelColor }, gap: style.topMargin }}
        testId={self.root['data-testid']}
        labelTestId={self.partName('input_text_label')}
      >
        <FieldBox {...fieldBoxProps(properties, style)}>
          <IconOrNodeBeforeText field={properties} id={id} />
          <input
            {...keyboardAttributes[properties.keyboardType]}
            {...controlAttributes(id, { hint, error })}
            {...(textField.shownError !== undefined && { 'aria-invalid': true })}
            {...(obscure && { autoComplete: 'current-password', autoCapitalize: 'none', spellCheck: false })}
            ref={textField.attach}
            type={obscure && isHidden ? 'password' : 'text'}
            name={properties.formId || undefined}
            placeholder={placeHolder}
            aria-label={label ? undefined : (placeHolder ?? hint)}
            enterKeyHint={toEnterKeyHint(properties.inputAction)}
            disabled={!enabled}
            readOnly={properties.readOnly}
            onKeyDown={handleEnterKey}
            onCopy={obscure ? preventDefault : undefined}
            onCut={obscure ? preventDefault : undefined}
          />
          {properties.suffixWidget ? (
            <div className={css.side}>
              <NodeView node={properties.suffixWidget} />
            </div>
          ) : (
            obscure &&
            toggle && (
              // `preventDefault` keeps the focus in the field when this button is tapped. Otherwise, the phone's
              // keyboard would close.
              <UnstyledButton className={css.toggle} onPress={() => setHidden(!isHidden)} onMouseDown={preventDefault}>
                <Text fontSize={style.obscureTextFontSize} testId={self.partName('text')}>
                  {toggle}
                </Text>
              </UnstyledButton>
            )
          )}
        </FieldBox>
      </FieldFrame>
    );
  },
  { older: olderInputText, chooseOtherComponent: chooseInputComponent },
);

/**
 * Returns the model of the text field. The model stores the text, validates it, and runs the actions that the document
 * defines for the field.
 */
function useInputTextModel(properties: Properties, self: Self<Properties>): TextFieldModel {
  const { formId, enabled, validators } = properties;
  const productValue = useReadOnlyProductValue(properties);
  useSecretParameter(formId, properties.obscure);
  return useFieldInFormRequestsAndState(self, {
    ...properties,
    initialTextProperty: 'initialValue',
    textInsteadOfInitial: productValue,
    // A disabled field has no errors, because the shopper couldn't correct them.
    validators: enabled ? validators : undefined,
    // Like all controls, the field also sends its value as "value".
    toRequestValues: (text) => ({ [formId]: text, value: text }),
    // `properties` contains actions that have the same names as these callbacks. The callbacks must replace these
    // actions, so they come last.
    ...createCallbacks(properties),
  });
}

/** Returns callbacks that run the actions of the document when something happens to the text field. */
function createCallbacks(actions: Properties) {
  return {
    onTyped: (textField) => textField.runActionWithText(actions.onChanged),
    onFocusChange(hasFocus, textField) {
      // This action gets "true" or "false" instead of the text.
      actions.onFocusChange?.(undefined, String(hasFocus));
      if (!hasFocus) textField.runActionWithText(actions.onBlur);
    },
    onSaved: (text) => runWithoutValidation(actions.onSaved, text),
    // If the shopper submits a form, the field is validated first. The timeout makes `onValid` run after `onSaved` and
    // the action of the "Send" button, so that `onValid` can't interfere with sending the form.
    onValidated: (isValid) => setTimeout(() => runWithoutValidation(isValid ? actions.onValid : actions.onInvalid)),
  } satisfies TextRules;
}

/**
 * Runs an action in response to a validation of the form. `isFromForm` prevents the action from validating the form
 * once more.
 */
function runWithoutValidation(action: Trigger | undefined, text?: string): void {
  action?.(undefined, text, { isFromForm: true });
}

/**
 * Returns the text for a read-only field inside a "productProvider". The property `keyProvider` says which value of the
 * product to show, for example its amount.
 */
function useReadOnlyProductValue({ readOnly, keyProvider = '' }: Properties): string | undefined {
  const value = useProductValue(keyProvider);
  const isShown = readOnly && value !== undefined && value !== null;
  return isShown ? toReadableTextOrEmpty(value) : undefined;
}

/** Marks a parameter that contains a password as secret, so that its value is sent, but never shown or stored. */
function useSecretParameter(name: string, isSecret: boolean): void {
  const { inputValues } = useNodeScope();
  useLayoutEffect(() => {
    if (isSecret) inputValues.markSecret(name);
  }, [inputValues, name, isSecret]);
}

function IconOrNodeBeforeText({ field, id }: { readonly field: Properties; readonly id: string }): ReactNode {
  const { prefixIcon, prefixWidget, styleOverrides: overrides } = field;
  const style = useStyle(InputTextStyle, overrides);
  if (!prefixIcon && !prefixWidget) return null;
  return (
    <label
      htmlFor={id}
      className={css.side}
      style={{
        minWidth: style.prefixIconMinWidth,
        minHeight: style.prefixIconMinHeight,
        marginInlineEnd: style.prefixIconRightPadding,
      }}
    >
      {prefixIcon ? <Icon {...iconPropsFromDocument(prefixIcon)} size="large" /> : <NodeView node={prefixWidget} />}
    </label>
  );
}

function fieldBoxProps(
  { size, dense, bold, enabled, textAlign, styleOverrides: overrides }: Properties,
  style: InputTextStyle,
) {
  const isLarge = size === 'large';
  const color = enabled ? style.defaultTextColor : style.disabledTextColor;
  const padding = isLarge ? style.largeContentPadding : style.shortContentPadding;
  return {
    borderColors: { normal: findBorderColor(enabled, overrides, style), focused: color, error: style.errorBorderColor },
    styles: {
      minHeight: overrides?.boxSize ?? (isLarge ? style.boxSizeLarge : style.boxSizeMedium),
      // `minHeight` leaves room around the text. This padding only matters if the shopper has set a large font.
      '--pad-top': overrides?.contentTopPadding ?? 'qx-space-2',
      '--pad-bottom': overrides?.contentBottomPadding ?? 'qx-space-2',
      '--pad-start': overrides?.contentLeftPadding ?? padding,
      '--pad-end': overrides?.contentRightPadding ?? padding,
      borderWidth: style.borderWidth,
      borderRadius: style.borderRadius,
      background: style.backgroundColor,
      color,
      fontFamily: style.defaultTextFontFamily,
      fontSize: style.defaultTextFontSize,
      fontWeight: overrides?.textFontWeight ?? (bold ? style.boldTextFontWeight : style.defaultTextFontWeight),
      lineHeight: dense ? '1' : '1.2',
      wordSpacing: style.textWordSpacing,
      // In documents, "left" means the side where a line begins. In Arabic, this is the right side. Browsers align text
      // to this side by default, so no CSS is needed.
      '--align': textAlign === 'left' || textAlign === 'start' ? undefined : textAlign,
      '--placeholder': style.placeholderTextColor,
      '--placeholder-weight': style.placeholderTextFontWeight,
    },
  } as const;
}

/**
 * Returns the colour of the border while the field has no focus. Documents can set this colour in several properties.
 */
function findBorderColor(enabled: boolean, overrides: Properties['styleOverrides'], style: InputTextStyle) {
  if (!enabled) return overrides?.disabledBorderColor ?? style.disabledLabelColor;
  const customColor = overrides?.enabledBorderColor ?? overrides?.defaultBorderColor ?? overrides?.enabledLabelColor;
  return customColor ?? style.enabledBorderColor;
}

function preventDefault(event: { preventDefault(): void }): void {
  event.preventDefault();
}
