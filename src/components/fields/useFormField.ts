import { createContext, use, useLayoutEffect } from 'react';
import type { FormField, PageForm } from '../../engine/pages/pageForm';

/** The form that contains a component, or undefined outside of a "form". */
export const FormContext = createContext<PageForm | undefined>(undefined);

/** Registers a field with the form that contains the field. */
export function useFormField(field: FormField): void {
  const form = use(FormContext);
  useLayoutEffect(() => form?.addField(field));
}
