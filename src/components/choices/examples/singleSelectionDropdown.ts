import { type Examples, node } from '../../../../sample-backend/nodes';

const options = ['Morning', 'Noon', 'Evening'].map((label) =>
  node('option', { label, value: label.toLowerCase() }, label),
);
const dropdown = (key: string, more: object = {}) =>
  node(
    'singleSelectionDropdown',
    { formId: key, placeholderButtonText: 'Choose a time', children: options, ...more },
    key,
  );

export const about = 'One of several things, which show when it is tapped.';

export const examples: Examples = {
  'In a form': dropdown('time', { label: 'Delivery time' }),
  'Chosen already': dropdown('again', { label: 'Delivery time', selectedIndex: 1 }),
  'A choice is needed': dropdown('needed', { label: 'Delivery time', required: true, requiredText: 'Choose a time' }),
  'Something is wrong': dropdown('late', { label: 'Delivery time', selectedIndex: 0, errorText: 'This time is over' }),
  'By itself, in three sizes': ['small', 'medium', 'large'].map((size) =>
    dropdown(size, { size, formVariant: false, buttonPrefixIcon: { iconName: 'clock' }, paddingBottom: 'qx-space-2' }),
  ),
  'Nothing to choose': dropdown('only', { label: 'Delivery time', children: options.slice(0, 1) }),
  'Out of use': dropdown('off', { label: 'Delivery time', enabled: false }),
};
