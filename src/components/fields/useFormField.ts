import { createContext, use, useLayoutEffect } from 'react';
import type { FormField, PageForm } from '../../engine/pages/pageForm';

/** The form around a component, or undefined outside of a "form". */
export const FormContext = createContext<PageForm | undefined>(undefined);

/** Adds a field to the form around it. */
export function useFormField(field: FormField): void {
  const form = use(FormContext);
  useLayoutEffect(() => form?.addField(field));
}
