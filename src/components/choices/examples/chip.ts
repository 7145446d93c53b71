/*
 * Builds sample chips with a small helper and puts them in rows with `wrap`, except for the single
 * chip with custom styles.
 */
import { type Examples, node, wrap } from '../../../../sample-backend/nodes';

/**
 * The `formId` is the label in lower case: 'Organic' gives 'organic'. Labels must therefore differ
 * by more than their case to get different ids. `more` is spread last, so it can replace the label
 * and the id.
 */
const chip = (label: string, more: object = {}) => node('chip', { label, formId: label.toLowerCase(), ...more }, label);

export const about = 'A small label that shoppers select with a tap, such as a filter.';

export const examples: Examples = {
  Filters: wrap([
    chip('Organic', { selected: true }),
    chip('Vegan'),
    chip('Cold', { leftIcon: { iconName: 'snowflake' } }),
  ]),
  'Removable filters': wrap([
    chip('Water', { variant: 'removable', selected: true }),
    chip('Juice', { variant: 'removable', selected: true, leftIcon: { iconName: 'cup_soda' } }),
  ]),
  Disabled: wrap([
    chip('Wine', { disabled: true }),
    chip('Beer', { disabled: true, selected: true }),
    chip('Cider', { disabled: true, variant: 'removable' }),
  ]),
  'Custom styles': chip('New', {
    selected: true,
    styleOverrides: { backgroundColor: 'qx-color-semantic-warning-background', checkIconName: 'sparkles' },
  }),
};
