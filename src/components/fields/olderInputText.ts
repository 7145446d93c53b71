import { action } from '../../engine/actions/records';
import type { OtherComponent } from '../../engine/nodes/componentRegistry';
import { getStartValue } from '../../engine/nodes/reactiveValue';
import { type OlderForm, readWithOlderForm } from '../../engine/nodes/readWithOlderForm';
import { boolean, integer, type JsonMap, listOf, map, type Report, real, text } from '../../records/codecs';
import { nested, record } from '../../records/record';
import { IconDefinition } from '../pictures/Icon';
import { InputTextDefinition } from './definitions';

const InputTextLegacyProperties = record('InputTextLegacyProperties', {
  formId: text(''),
  initialValue: text(''),
  hintText: text(),
  keyProvider: text(),
  prefixIcon: nested(IconDefinition)(),
  keyboardType: text('text'),
  size: text('medium'),
  dense: boolean(false),
  bold: boolean(false),
  border: boolean(true),
  readOnly: boolean(false),
  enabled: boolean(true),
  obscure: boolean(false),
  obscureCharacter: text('•'),
  maxLength: integer(),
  maxLines: integer(1),
  validators: listOf(map)(),
  inputFormatters: listOf(map)(),
  contentPadding: real(),
  color: text(),
  backgroundColor: text(),
  textAlign: text('left'),
  inputAction: text(),
  action: action(),
  semanticLabel: text(),
});

export const olderInputText: OlderForm = {
  record: InputTextLegacyProperties,
  rules: { onChanged: { from: 'action' }, size: { from: 'size' } },
};

/**
 * Turns an "inputText" into a search field if its action is a search, and into a text area if it has several lines. A
 * field with `obscure` stays as it is, because only "inputText" can hide what is typed.
 */
export function chooseInputComponent(inputTextParameters: JsonMap, report: Report): OtherComponent | undefined {
  const field = readWithOlderForm(InputTextDefinition, olderInputText, inputTextParameters, report);
  if (field.obscure) return undefined;
  if (field.onChanged?.type === 'search') return { type: 'search', parameters: toSearchParameters(field) };
  const hasSeveralLines = getStartValue(field.keyboardType) === 'multiline' || (getStartValue(field.maxLines) ?? 1) > 1;
  return hasSeveralLines ? { type: 'inputTextArea', parameters: inputTextParameters } : undefined;
}

/**
 * Converts the parameters of an "inputText" to those of a "search" component. In the search field, `onChanged` runs
 * while the shopper types, and also on Enter.
 */
function toSearchParameters(field: ReturnType<typeof InputTextDefinition.read>): JsonMap {
  const parameters = InputTextDefinition.write(field) as JsonMap;
  const { context, stateObservers, formId, size, enabled, allowEmoji, onSaved, onChanged } = parameters;
  return {
    context,
    stateObservers,
    formId,
    size,
    enabled,
    allowEmoji,
    onSaved,
    onChanged,
    onSubmitted: onChanged,
    text: parameters.initialValue,
    hintText: parameters.hintText ?? parameters.placeHolder,
  };
}
