import { useRef, useState } from 'react';
import { type Self, useNodeScope } from '../../engine/nodes/component';
import type { Resolved, Trigger } from '../../engine/nodes/resolveProperties';
import type { RecordOf } from '../../records/record';
import { useFormField } from '../fields/useFormField';
import type { SentValues } from '../input';
import { useInput } from '../input';
import type { SingleSelectionDropdownDefinition } from './definitions';
import { findCurrentIndex, type PickedOption } from './pickedOption';

type Properties = Pick<
  Resolved<RecordOf<typeof SingleSelectionDropdownDefinition>>,
  'enabled' | 'formId' | 'required' | 'requiredText' | 'errorText' | 'children'
>;

/** The selected options, the error message and the actions of a dropdown, for one or several options. */
export function useDropdown<P extends Properties>(
  self: Self<P>,
  properties: Properties,
  kind: 'single' | 'multiple',
  readInitialSelection: (properties: P) => readonly PickedOption[],
) {
  const { children: options, enabled, formId, required, requiredText = '', errorText } = properties;
  const { form, inputValues, states } = useNodeScope();
  const errorPath = self.statePathOf('errorText');
  const button = useRef<HTMLButtonElement>(null);
  const isSentWithForm = useRef(false);
  const [mayShowError, setMayShowError] = useState(false);
  /** The document whose `errorText` is no longer shown, because the shopper has opened the dropdown since. */
  const [dismissedDocument, setDismissedDocument] = useState<object>();
  const allValues = options.map((option) => option?.value ?? '');
  const findSelectedIndexes = (chosen: readonly PickedOption[]) =>
    // If a dropdown has only one option, that one is always selected.
    kind === 'single' && options.length === 1
      ? [0]
      : chosen.map((picked) => findCurrentIndex(picked, allValues)).filter((index) => options[index]);
  const toRequestValues = (chosen: readonly PickedOption[]): SentValues => {
    const selectedIndexes = findSelectedIndexes(chosen);
    const values = selectedIndexes.map((index) => allValues[index]).join(', ');
    if (kind === 'multiple') return { [formId]: `[${values}]`, [indexKey]: `[${selectedIndexes.join(', ')}]` };
    if (selectedIndexes.length === 0) return { [formId]: null, [indexKey]: null };
    // The backend expects the value without brackets when a form is sent, and with brackets otherwise.
    return { [formId]: isSentWithForm.current ? values : `[${values}]`, [indexKey]: String(selectedIndexes[0]) };
  };
  const choice = useInput(self, readInitialSelection, toRequestValues);
  const selectedIndexes = () => findSelectedIndexes(choice.current());
  const isMissing = () => selectedIndexes().length === 0;
  const isRequiredButMissing = () => enabled && required && isMissing();
  useFormField({
    get element() {
      return button.current;
    },
    isValid: () => !isRequiredButMissing(),
    isSentAnyway: true,
    showError: () => setMayShowError(true),
    addValueToRequest() {
      isSentWithForm.current = true;
      if (!isMissing()) inputValues.readFrom(choice);
    },
  });
  const hasBackendError =
    errorText !== undefined && errorText !== '' && (errorPath !== undefined || self.document !== dismissedDocument);
  return {
    button,
    /** Returns the positions of the selected options. */
    selectedIndexes,
    error: hasBackendError ? errorText : mayShowError && isRequiredButMissing() ? requiredText : undefined,
    /**
     * Called when the list of options closes. It hides the backend's error message, and shows an error if an option is
     * required.
     */
    handleClose() {
      setMayShowError(true);
      setDismissedDocument(self.document);
      // Removes the error message from the page's state, too. Otherwise the state wouldn't change, and nothing would be
      // shown, when the backend sends the same message again.
      if (hasBackendError && errorPath !== undefined)
        states.findOwnOrLatestState(self.context?.id)?.setAll([[errorPath, '']]);
    },
    /**
     * Selects options and runs the action. On a page with a form, the action only runs if its parameters contain
     * "Galvor:sendEvent": "true".
     */
    select(next: readonly number[], action: Trigger | undefined, input: string, more?: Parameters<Trigger>[2]) {
      isSentWithForm.current = false;
      inputValues.addFromAction(action?.parameters ?? {});
      choice.set(next.map((index) => ({ index, value: allValues[index] ?? '' })));
      if (!form.hasFormOnScreen || inputValues.get('Galvor:sendEvent') === 'true')
        choice.run(action, input, choice.sent(), more);
    },
  };
}

const indexKey = 'Galvor:index';
