import { type Examples, node } from '../../../../sample-backend/nodes';

const options = ['Gluten', 'Milk', 'Nuts', 'Soy'].map((label) => node('option', { label, value: label.toLowerCase() }));
const dropdown = (key: string, more: object = {}) =>
  node('multipleSelectionDropdown', { formId: key, placeholderButtonText: 'None', children: options, ...more }, key);

export const about = 'Some of several things, which show when it is tapped.';

export const examples: Examples = {
  'By itself': dropdown('allergies'),
  'In a form, two chosen already': dropdown('known', {
    label: 'Allergies',
    formVariant: true,
    selectedIndexes: [2, 0],
  }),
  'A choice is needed': dropdown('needed', {
    ...{ label: 'Allergies', formVariant: true, required: true, requiredText: 'Choose at least one' },
  }),
  'Out of use': dropdown('off', { enabled: false }),
};
