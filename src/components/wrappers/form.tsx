import { useLayoutEffect } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { ScreensAhead } from '../../engine/nodes/useIncrementalList';
import { isMap } from '../../records/codecs';
import { prepared } from '../../records/record';
import { FormContext } from '../fields/useFormField';
import { ColumnDefinition, renderColumn } from '../layout/column';

/** A form is a column, but its context and observers stand beside its parameters instead of among them. */
const FormDefinition = prepared(ColumnDefinition, (form) => ({
  ...form,
  ...(isMap(form.parameters) && form.parameters),
}));

/** The page looks at the fields in here before it sends anything. */
export const form = component(
  FormDefinition,
  (properties, self) => {
    const { form } = useNodeScope();
    useLayoutEffect(() => form.registerFormOnScreen(), [form]);
    return (
      <FormContext value={form}>
        {/* A field that is not drawn yet would be missing in what is sent. */}
        <ScreensAhead value={Number.POSITIVE_INFINITY}>{renderColumn(properties, self)}</ScreensAhead>
      </FormContext>
    );
  },
  { readsWholeNode: true },
);
