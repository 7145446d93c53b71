import { useLayoutEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import { createNestedReport, type JsonMap } from '../../records/codecs';
import type { SentValues } from '../input';
import { useInputWithoutRedraw } from '../useInput';
import { useDocumentErrorReporter } from '../useReportDocumentError';
import { createTextFormat } from './formatters';
import type { KeyboardType } from './keyboard';
import { TextFieldModel, type TextRules } from './textFieldModel';
import { createTextValidator } from './textValidator';
import { useFormField } from './useFormField';

interface Options<P> extends Omit<TextRules, 'format' | 'validator'> {
  /** The name of the property that contains the initial text. */
  readonly initialTextProperty: keyof P & string;
  /**
   * If set, this text is shown instead of the initial text in the document. Example: a read-only field inside a
   * "productProvider" can show the amount of the product.
   */
  readonly textInsteadOfInitial?: string | undefined;
  /** Converts the text of the field to the names and values that a request sends to the backend. */
  readonly toRequestValues: (text: string) => SentValues;
  readonly inputFormatters?: readonly JsonMap[] | undefined;
  readonly validators?: readonly JsonMap[] | undefined;
  readonly allowEmoji: boolean;
  readonly maxLength?: number | undefined;
  readonly keyboardType?: KeyboardType | undefined;
  /** Whether the field is for a password. */
  readonly obscure?: boolean | undefined;
}

/**
 * Keyboards for numbers. Fields with such a keyboard convert digits such as "٣" to Latin digits even if no rule of the
 * document requires it.
 */
const numericKeyboards: ReadonlySet<KeyboardType> = new Set(['number', 'phone', 'datetime']);

/**
 * Returns the model of a text field, and connects the model with the form and the state of the page. The component
 * passes `ref={textField.attach}` to its `<input>`. Typing doesn't render the component again, only a new error message
 * does.
 */
export function useFieldInFormRequestsAndState<P>(self: Self<P>, options: Options<P>): TextFieldModel {
  const textField = useTextFieldModel(self, options);
  useFormField(textField);
  const { outbox } = useNodeScope();
  // If the shopper leaves the page while typing, the text is sent as if the shopper had left the field.
  useLayoutEffect(() => outbox.leaveListeners.add(textField.finishTyping), [outbox, textField]);
  useStateEntry(textField, self, options.initialTextProperty);
  // Renders the component again when the error message changes.
  useSyncExternalStore(textField.subscribe, () => textField.shownError);
  return textField;
}

/** Creates the model of a text field at the first render, and updates its text and rules after each render. */
function useTextFieldModel<P>(self: Self<P>, options: Options<P>): TextFieldModel {
  const { initialTextProperty, textInsteadOfInitial, toRequestValues, obscure: isSecret } = options;
  const readText = (latest: P) => textInsteadOfInitial ?? String(latest[initialTextProperty] ?? '');
  const input = useInputWithoutRedraw(self, readText, toRequestValues, { isText: true, isSecret });
  const rules: TextRules = { ...options, ...useTextRules(self, options) };
  const [textField] = useState(() => new TextFieldModel(input, rules));
  useLayoutEffect(() => textField.setRulesAndShowNewValue(input, rules));
  return textField;
}

/**
 * Keeps the field's text and an entry of the page's state in sync, if the document binds `property` to such an entry.
 */
function useStateEntry<P>(textField: TextFieldModel, self: Self<P>, property: keyof P & string): void {
  const { states } = useNodeScope();
  const state = states.findOrCreateDeclaredState(self.context?.id);
  const path = self.statePathOf(property);
  useLayoutEffect(() => {
    if (state && path !== undefined) return textField.connectToStateEntry(state, path);
  }, [textField, state, path]);
}

/** Creates the format and the validator of a text field from the rules in the document. Invalid rules are reported. */
function useTextRules<P>(self: Self<P>, options: Options<P>): Pick<TextRules, 'format' | 'validator'> {
  const { inputFormatters, validators, allowEmoji, maxLength, keyboardType = 'text', obscure: isSecret } = options;
  const isNumber = numericKeyboards.has(keyboardType);
  const report = useDocumentErrorReporter(self);
  const format = useMemo(
    () => createTextFormat(inputFormatters, { allowEmoji, maxLength }, createNestedReport('inputFormatters', report)),
    [inputFormatters, allowEmoji, maxLength, report],
  );
  const validator = useMemo(
    () => createTextValidator(validators, { isNumber, isSecret }, createNestedReport('validators', report)),
    [validators, isNumber, isSecret, report],
  );
  return { format, validator };
}
