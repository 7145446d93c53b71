/*
 * Draws two pages in a row around one hidden control and compares what requests would send.
 */
import { expect, test } from 'vitest';
import { RequestValues } from './requestValues';

test('the amount of a product is no longer sent when the next page lacks the product', () => {
  const values = new RequestValues();
  values.linkInput({ isShown: false, edit: undefined, sent: () => ({ identifier: 'cola', quantity: '2' }) });
  const showPageWith = (product: string) => {
    values.clearActionValuesAndScheduleInputCleanup();
    values.removeInputsGoneFromPage((text) => ['identifier', 'quantity', product].includes(text));
  };
  showPageWith('cola');
  expect(values.toRecord()).toEqual({ identifier: 'cola', quantity: '2' });
  // This page still contains 'quantity', but the control's identifier 'cola' decides for both
  // names, so both are dropped.
  showPageWith('beer');
  expect(values.toRecord()).toEqual({});
});
