import { useFormField } from '../fields/useFormField';

/** What a control adds to the form around it, where nothing can be wrong with it, and what it does when that is sent. */
export function useAlwaysValidFormField(addValueToRequest: () => void, onSaved?: () => void): void {
  const handleFormSent = (isSaved: boolean) => isSaved && onSaved?.();
  useFormField({ element: null, isValid: () => true, showError() {}, addValueToRequest, handleFormSent });
}
