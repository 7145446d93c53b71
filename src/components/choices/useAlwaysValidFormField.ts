import { useFormField } from '../fields/useFormField';

/**
 * Adds a control without validation to the form that contains the control. `onSaved` runs when the shopper submits the
 * form and all its fields are valid.
 */
export function useAlwaysValidFormField(addValueToRequest: () => void, onSaved?: () => void): void {
  const runValidationAndSaveActions = (isSaved: boolean) => isSaved && onSaved?.();
  useFormField({ element: null, isValid: () => true, showError() {}, addValueToRequest, runValidationAndSaveActions });
}
