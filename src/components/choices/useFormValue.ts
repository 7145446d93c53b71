import { useFormField } from '../fields/useFormField';

/**
 * Registers a control with the form around it. The control itself needs no validation. When the form is sent,
 * `addValueToRequest` runs first, and then `onSaved`. Neither runs if an invalid field prevents the form from being
 * sent.
 */
export function useFormValue(addValueToRequest: () => void, onSaved?: () => void): void {
  useFormField({
    element: null,
    isValid: () => true,
    showOrHideError() {},
    addValueToRequest,
    save: () => onSaved?.(),
  });
}
