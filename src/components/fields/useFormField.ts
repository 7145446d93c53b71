import { createContext, use, useLayoutEffect } from 'react';
import type { FormField, PageForm } from '../../engine/pages/pageForm';

/** The form around a component; none outside of a "form". */
export const FormContext = createContext<PageForm | undefined>(undefined);

/** Lets the form around a field see it. */
export function useFormField(field: FormField): void {
  const form = use(FormContext);
  useLayoutEffect(() => form?.addField(field));
}
