import { createContext, use, useLayoutEffect } from 'react';
import type { FormField, PageForm } from '../../engine/pages/form';

/** The form around a component; none outside of a "form". */
export const FormContext = createContext<PageForm | undefined>(undefined);

/** Lets the form around a field see it. It must be the same object as long as the field is on screen. */
export function useFormField(field: FormField): void {
  const form = use(FormContext);
  useLayoutEffect(() => form?.add(field), [form, field]);
}
