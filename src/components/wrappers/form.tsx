import { useLayoutEffect } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { FormContext } from '../fields/useFormField';
import { drawColumn } from '../layout/column';
import { FormDefinition } from './laterDefinitions';

/** The page looks at the fields in here before it sends anything. */
export const form = component(
  FormDefinition,
  (properties, self) => {
    const { form } = useNodeScope();
    useLayoutEffect(() => form.show(), [form]);
    return <FormContext value={form}>{drawColumn(properties, self)}</FormContext>;
  },
  { wholeNode: true },
);
