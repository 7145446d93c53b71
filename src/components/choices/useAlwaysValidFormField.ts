import { useFormField } from '../fields/useFormField';

/** Adds a control whose value can't be wrong to the form around it. `onSaved` runs when the form is sent. */
export function useAlwaysValidFormField(addValueToRequest: () => void, onSaved?: () => void): void {
  const handleFormSent = (isSaved: boolean) => isSaved && onSaved?.();
  useFormField({ element: null, isValid: () => true, showError() {}, addValueToRequest, handleFormSent });
}
