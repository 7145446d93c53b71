import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type Drawn, drawNodes } from '../testing';

let drawn: Drawn | undefined;
afterEach(() => drawn?.remove());

const go = (url: string) => ({ type: 'post', url });
const node = (type: string, parameters: object, key = 'x') => ({ type, key, parameters });

/** What is on the whole screen, trays included. */
function find(testId: string): HTMLElement {
  const found = document.querySelector<HTMLElement>(`[data-testid="${testId}"]`);
  if (!found) throw new Error(`There is no "${testId}".`);
  return found;
}

/** A finger also presses what is out of use. */
const press = (testId: string) =>
  userEvent.click(find(testId), { force: find(testId).querySelector(':disabled') !== null });

/** What the document's actions were given: `/url input {values}`. */
const told = () =>
  drawn?.runs.map(({ action, event }) => `${action.url} ${event.input} ${JSON.stringify(event.values)}`);

const radios = ['a', 'b'].map((value) => ({
  ...{ key: value, value, label: value, selectedValue: '', onChanged: go('/own') },
}));
const options = ['a', 'b', 'c'].map((value) => node('option', { label: value.toUpperCase(), value }, value));
const frames = ['a', 'b'].map((value) => node('optionSelect', { value, formId: 'f', onTap: go('/tap') }, value));
const onChanged = go('/change');

test.each<[type: string, parameters: object, presses: string[], told: string[]]>([
  [
    'checkbox',
    { text: 'Yes', formId: 'f', onChanged, onChecked: go('/on'), onUnchecked: go('/off') },
    ['x_label', 'x'],
    ['/change true {"f":"true"}', '/on true {}', '/change false {"f":"false"}', '/off false {}'],
  ],
  [
    'checkbox',
    { text: 'All', formId: 'f', tristate: true, initialValue: true, onChanged, onUnchecked: go('/off') },
    ['x', 'x'],
    ['/change false {"f":"null"}', '/change false {"f":"false"}', '/off false {}'],
  ],
  ['checkbox', { text: 'No', enabled: false, onChanged }, ['x'], []],
  [
    'toggle',
    { label: 'Yes', onChanged, onTrue: go('/on'), onFalse: go('/off') },
    ['x', 'x_switch'],
    [
      '/change true {"value":"true"}',
      '/on true {"value":"true"}',
      '/change false {"value":"false"}',
      '/off false {"value":"false"}',
    ],
  ],
  [
    'radioGroup',
    { radios, groupValue: 'a', formId: 'f', onChanged },
    ['b', 'b'],
    [1, 2].flatMap(() => ['/own b {"f":"b","value":"b"}', '/change b {"f":"b"}']),
  ],
  ['chip', { label: 'Vegan', formId: 'f', onTap: onChanged }, ['x'], ['/change true {"f":"true"}']],
  [
    'segmentedControls',
    { items: ['Day', 'Week'], initialSelection: 'right', onChanged },
    ['x_item_1', 'x_item_0'],
    ['/change Day {"selectedItem":"Day"}'],
  ],
  [
    'singleSelectionDropdown',
    { children: options, formId: 'f', onItemSelected: onChanged, onBottomSheetClose: go('/close') },
    ['x_text_form_field', 'c'],
    ['/change 2 {"f":"[c]","Galvor:index":"2"}', '/close undefined undefined'],
  ],
  [
    'multipleSelectionDropdown',
    { children: options, formId: 'f', selectedIndexes: [2, 7], onItemsSelected: onChanged },
    ['x_text_form_field', 'x_option_0', 'x_option_2'],
    ['/change [2,0] {"f":"[c, a]","Galvor:index":"[2, 0]"}', '/change [0] {"f":"[a]","Galvor:index":"[0]"}'],
  ],
  ['optionSelectGroup', { children: frames, selectedValue: 'a' }, ['b'], ['/tap b {"f":"b","value":"b"}']],
  [
    'optionSelect',
    { variant: 'multiple', kind: 'positive', value: true, formId: 'f', onTap: onChanged },
    ['x', 'x'],
    ['/change false {"f":"false","value":"false"}', '/change true {"f":"true","value":"true"}'],
  ],
  [
    'rating',
    {
      ...{ formId: 'f', lowRatingThreshold: 2, highRatingThreshold: 2, minRating: 2, onChanged },
      ...{ lowRatingCallback: go('/low'), highRatingCallback: go('/high'), unselectedCallback: go('/none') },
    },
    [1, 2, 4, 4].map((stars) => `x_rating_bar_rating_${stars}`),
    [...['/change 2 {"f":"2"}', '/low 2 {"f":"2"}', '/change 4 {"f":"4"}', '/high 4 {"f":"4"}'], '/none 4 {"f":"4"}'],
  ],
  [
    'slider',
    { range: 5, steps: 2, onChanged },
    ['x_plus_button', 'x_plus_button', 'x_minus_button'],
    ['/change 2.5 {"value":"2.5"}', '/change 5.0 {"value":"5.0"}', '/change 2.5 {"value":"2.5"}'],
  ],
  [
    'selectPoc',
    {
      children: ['a', 'b'].map((id) => node('poc', { id, poc: id, key: id, skeleton: 'box' })),
      action: onChanged,
    },
    ['x', 'b'],
    ['/change undefined {"pocId":"b","index_poc":"1","skeleton":"box"}'],
  ],
])('%s %o tells what is pressed', async (type, parameters, presses, expected) => {
  drawn = drawNodes([node(type, parameters)]);
  for (const testId of presses) await press(testId);
  await expect.poll(told).toEqual(expected);
  expect(drawn.problems).toEqual([]);
});
