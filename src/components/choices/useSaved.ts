import { useFormField } from '../fields/useFormField';

/** What a control adds when the form around it is sent, where nothing can be wrong with it. */
export function useSaved(save: () => void): void {
  useFormField({ element: null, isValid: () => true, showFault() {}, save });
}
