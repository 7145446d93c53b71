import { useLayoutEffect } from 'react';
import { component, useNodeScope } from '../../engine/nodes/component';
import { ScreensAhead } from '../../engine/nodes/useDrawnCount';
import { isMap } from '../../records/codecs';
import { prepared } from '../../records/record';
import { FormContext } from '../fields/useFormField';
import { ColumnDefinition, renderColumn } from '../layout/column';

/**
 * A form takes the same parameters as a column, but documents write the `context` of a form next to `parameters`, not
 * inside. Merging the two levels gives a form the format of a column.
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
        {/* Draws all fields immediately, because requests only contain the values of fields that were drawn. */}
        <ScreensAhead value={Number.POSITIVE_INFINITY}>{renderColumn(properties, self)}</ScreensAhead>
      </FormContext>
    );
  },
  { readsWholeNode: true },
);
