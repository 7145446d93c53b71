import { useLayoutEffect } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { ScreensAhead } from '../../engine/nodes/useDrawnCount';
import { isMap } from '../../records/codecs';
import { prepared } from '../../records/record';
import { FormContext } from '../fields/useFormField';
import { ColumnDefinition, renderColumn } from '../layout/column';

/**
 * A form has the parameters of a column. But documents write the `context` of a form next to `parameters`, and that of
 * a column inside `parameters`. So a form and its `parameters` are merged into one object.
 */
const FormDefinition = prepared(ColumnDefinition, (form) => ({
  ...form,
  ...(isMap(form.parameters) && form.parameters),
}));

/** A form. The page validates the form's fields before it sends a request. */
export const form = component(
  FormDefinition,
  (properties, self) => {
    const { form } = useNodeScope();
    useLayoutEffect(() => form.countMountedForm(), [form]);
    return (
      <FormContext value={form}>
        {/* All fields are drawn immediately, as requests only contain the values of fields that have been drawn. */}
        <ScreensAhead value={Number.POSITIVE_INFINITY}>{renderColumn(properties, self)}</ScreensAhead>
      </FormContext>
    );
  },
  { readsWholeNode: true },
);
