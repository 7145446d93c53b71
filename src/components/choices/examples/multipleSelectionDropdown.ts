/*
 * Builds sample dropdowns that differ only in the properties they pass to one helper.
 */
import { type Examples, node } from '../../../../sample-backend/nodes';

/**
 * All dropdowns below share this one array, so a change here shows in each example.
 */
const options = ['Gluten', 'Milk', 'Nuts', 'Soy'].map((label) => node('option', { label, value: label.toLowerCase() }));
const dropdown = (key: string, more: object = {}) =>
  node('multipleSelectionDropdown', { formId: key, placeholderButtonText: 'None', children: options, ...more }, key);

export const about = 'A dropdown from which shoppers can select several options.';

/**
 * The positions [2, 0] are deliberately not ascending; counted from 0, they are Nuts and Gluten.
 */
export const examples: Examples = {
  Default: dropdown('allergies'),
  'In a form, with two options selected': dropdown('known', {
    label: 'Allergies',
    formVariant: true,
    selectedIndexes: [2, 0],
  }),
  Required: dropdown('needed', {
    ...{ label: 'Allergies', formVariant: true, required: true, requiredText: 'Choose at least one' },
  }),
  Disabled: dropdown('off', { enabled: false }),
};
