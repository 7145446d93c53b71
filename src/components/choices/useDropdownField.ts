import { useRef, useState } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import type { FormField } from '../../engine/pages/pageForm';
import type { JsonMap } from '../../records/codecs';
import type { RecordOf } from '../../records/record';
import { useFormField } from '../fields/useFormField';
import type { SentValues } from '../input';
import { useInput } from '../useInput';
import type { SingleSelectionDropdownDefinition } from './definitions';
import { findOptionIndex, type PickedOption } from './pickedOption';

type Properties = Pick<
  Resolved<RecordOf<typeof SingleSelectionDropdownDefinition>>,
  'enabled' | 'formId' | 'required' | 'requiredText' | 'errorText' | 'children'
>;

/**
 * Manages the selected options, the error message and the actions of a dropdown. `kind` decides whether shoppers can
 * select one option or several.
 */
export function useDropdownField<P extends Properties>(
  self: Self<P>,
  properties: Properties,
  kind: 'single' | 'multiple',
  readInitialSelection: (properties: P) => readonly PickedOption[],
) {
  const { enabled, required, requiredText = '' } = properties;
  const { form, inputValues } = useNodeScope();
  const button = useRef<HTMLButtonElement>(null);
  const [mayShowError, setMayShowError] = useState(false);
  const backendError = useDismissibleError(self, properties.errorText);
  const { selection, selectedIndexes, selectIndexes, isSentWithForm } = useSelectedOptions(
    self,
    properties,
    kind,
    readInitialSelection,
  );
  const isEmpty = () => selectedIndexes().length === 0;
  const isRequiredButEmpty = () => enabled && required && isEmpty();

  const formField: FormField = {
    get element() {
      return button.current;
    },
    isValid: () => !isRequiredButEmpty(),
    isSentAnyway: true,
    showOrHideError: () => setMayShowError(true),
    addValueToRequest() {
      isSentWithForm.current = true;
      if (!isEmpty()) inputValues.linkInput(selection);
    },
  };
  useFormField(formField);
  const requiredError = mayShowError && isRequiredButEmpty() ? requiredText : undefined;
  return {
    button,
    /** Returns the positions of the selected options. */
    selectedIndexes,
    error: backendError.message ?? requiredError,
    /** Called when the list of options closes. */
    handleClose() {
      setMayShowError(true);
      backendError.dismiss();
    },
    /**
     * Selects options and runs the action. On a page with a form, the action only runs if its parameters contain
     * "Galvor:sendEvent": "true".
     */
    select(indexes: readonly number[], action: Trigger | undefined, input: string, more?: Parameters<Trigger>[2]) {
      isSentWithForm.current = false;
      inputValues.addFromAction(action?.parameters ?? {});
      selectIndexes(indexes);
      const mayRunAction =
        !form.hasMountedForm || inputValues.getActionValueOrElseInputValue('Galvor:sendEvent') === 'true';
      if (mayRunAction) selection.run(action, input, selection.sent(), more);
    },
  };
}

const indexKey = 'Galvor:index';

/**
 * Registers the selected options of a dropdown as an input of the page. The selection is stored as positions in the
 * list. If the backend changes the list, the selected options are found again by their values.
 */
function useSelectedOptions<P extends Properties>(
  self: Self<P>,
  { children: options, formId }: Properties,
  kind: 'single' | 'multiple',
  readInitialSelection: (properties: P) => readonly PickedOption[],
) {
  /**
   * True if a form sends the values, false if an action of the dropdown sends them. The caller must set this before the
   * request is created, because forms and actions use different formats.
   */
  const isSentWithForm = useRef(false);
  const allValues = options.map((option) => option?.value ?? '');
  const findIndexes = (pickedOptions: readonly PickedOption[]) => {
    // If shoppers can select only one option, and the list has only one, this option is always selected.
    if (kind === 'single' && options.length === 1) return [0];
    return pickedOptions.map((option) => findOptionIndex(option, allValues)).filter((index) => options[index]);
  };
  const toRequestValues = (pickedOptions: readonly PickedOption[]): SentValues => {
    const indexes = findIndexes(pickedOptions);
    const values = indexes.map((index) => allValues[index]).join(', ');
    if (kind === 'multiple') return { [formId]: `[${values}]`, [indexKey]: `[${indexes.join(', ')}]` };
    if (indexes.length === 0) return { [formId]: null, [indexKey]: null };
    // The backend expects the value without brackets from a form, and with brackets from an action of the dropdown.
    return { [formId]: isSentWithForm.current ? values : `[${values}]`, [indexKey]: String(indexes[0]) };
  };
  const selection = useInput(self, readInitialSelection, toRequestValues);
  return {
    selection,
    selectedIndexes: () => findIndexes(selection.current()),
    selectIndexes(indexes: readonly number[]) {
      selection.set(indexes.map((index) => ({ index, value: allValues[index] ?? '' })));
    },
    isSentWithForm,
  };
}

/**
 * Returns the backend's error message until `dismiss` is called. The message appears again when the backend sends a new
 * document or sets `errorText` again.
 */
function useDismissibleError(self: Pick<Self, 'document' | 'context' | 'statePathOf'>, errorText = '') {
  const { states } = useNodeScope();
  const [documentOfDismissedError, setDocumentOfDismissedError] = useState<JsonMap>();
  const isDismissed = self.document === documentOfDismissedError;
  const statePath = self.statePathOf('errorText');
  return {
    message: isDismissed ? undefined : errorText || undefined,
    dismiss() {
      if (errorText === '') return;
      if (statePath === undefined) {
        // The message comes from the document, where it can't be deleted. So hide the message until the backend sends a
        // new document.
        setDocumentOfDismissedError(self.document);
        return;
      }
      // The message comes from the page's state, so delete it there. Otherwise, if the backend sent the same message
      // again, the state wouldn't change and the message wouldn't be shown.
      states.findOrCreateDeclaredState(self.context?.id)?.setAllAllowingRollBack([[statePath, '']]);
    },
  };
}
