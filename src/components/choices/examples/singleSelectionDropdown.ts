/*
 * Builds sample dropdowns from one list of options and one helper, so each example states only
 * what sets it apart.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * The label is also the last argument, and in lower case it is the value: 'Noon' gives 'noon'.
 */
const options = ['Morning', 'Noon', 'Evening'].map((label) =>
  node('option', { label, value: label.toLowerCase() }, label),
);
/**
 * The key is also the `formId`. `more` is spread last, so it can replace the shared options.
 */
const dropdown = (key: string, more: object = {}) =>
  node(
    'singleSelectionDropdown',
    { formId: key, placeholderButtonText: 'Choose a time', children: options, ...more },
    key,
  );

export const about = 'A dropdown from which shoppers can select one option.';

/**
 * Positions count from 0, so a `selectedIndex` of 1 means 'Noon'. The three sizes come from one
 * `map`, where the size is also the key. `slice` copies the first option into a new array and
 * leaves the shared one as it is.
 */
export const examples: Examples = {
  'In a form': dropdown('time', { label: 'Delivery time' }),
  'Selected at first': dropdown('again', { label: 'Delivery time', selectedIndex: 1 }),
  Required: dropdown('needed', { label: 'Delivery time', required: true, requiredText: 'Choose a time' }),
  'With an error message': dropdown('late', {
    label: 'Delivery time',
    selectedIndex: 0,
    errorText: 'This time is over',
  }),
  'Without a label, in three sizes': ['small', 'medium', 'large'].map((size) =>
    dropdown(size, { size, formVariant: false, buttonPrefixIcon: { iconName: 'clock' }, paddingBottom: 'qx-space-2' }),
  ),
  'With only one option': dropdown('only', { label: 'Delivery time', children: options.slice(0, 1) }),
  Disabled: dropdown('off', { label: 'Delivery time', enabled: false }),
};
