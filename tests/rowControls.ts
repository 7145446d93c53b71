/** A control that appears once in each row of a list, for tests with random shoppers. */
export interface Control {
  /** The possible values. The first one is the default. */
  readonly values: readonly string[];
  node(given: string | undefined, action: object): { type: string; parameters: object };
  readonly selector: string;
  /** The name of the value in requests, for controls that can't be given a name. */
  readonly name?: string;
  set(element: HTMLElement, value: string): unknown;
  read(element: HTMLElement): string;
  /** Whether the control's value stays in the app and is never sent to the shop. */
  readonly isLocal?: boolean;
}

const booleanValues = ['false', 'true'];
const parseBoolean = (given: string | undefined) => given && given === 'true';
const click = (element: HTMLElement) => element.click();
const isChecked = (input: HTMLElement) => String((input as HTMLInputElement).checked);

function createTextControl(type: string, label: string): Control {
  return {
    values: ['', 'ripe', 'cold'],
    node: (initialValue, onChanged) => ({ type, parameters: { label, initialValue, onChanged } }),
    selector: type === 'inputText' ? 'input[type=text]:not([inputmode])' : 'textarea',
    set(input, text) {
      input.focus();
      (input as HTMLInputElement).select();
      document.execCommand(text ? 'insertText' : 'delete', false, text);
    },
    read: (input) => (input as HTMLInputElement).value,
  };
}

/** A group of radio buttons, with a button for each value except the first. */
function createRadioControl(label: string, values: readonly string[], node: Control['node']): Control {
  return {
    values,
    node,
    selector: `[role=radiogroup]:has([aria-label="${label}"])`,
    set: (group, value) => group.querySelectorAll('input')[values.indexOf(value) - 1]?.click(),
    read: (group) => values[[...group.querySelectorAll('input')].findIndex(({ checked }) => checked) + 1] ?? '',
  };
}

export const controls: Readonly<Record<string, Control>> = {
  box: {
    values: booleanValues,
    node: (given, onChanged) => ({
      type: 'checkbox',
      parameters: { text: 'Wrap it', initialValue: parseBoolean(given), onChanged },
    }),
    selector: '[aria-label="Wrap it"]',
    set: click,
    read: isChecked,
  },
  switch: {
    values: booleanValues,
    node: (given, onChanged) => ({
      type: 'toggle',
      parameters: { label: 'Cool', value: parseBoolean(given), onChanged },
    }),
    selector: '[role=switch]',
    name: 'value',
    set: click,
    read: isChecked,
  },
  chip: {
    values: booleanValues,
    node: (given, onTap) => ({ type: 'chip', parameters: { label: 'Organic', selected: parseBoolean(given), onTap } }),
    selector: 'button[aria-pressed]',
    set: click,
    read: (chip) => chip.ariaPressed ?? '',
  },
  frame: {
    values: booleanValues,
    node: (given, onTap) => ({
      type: 'optionSelect',
      parameters: {
        variant: 'multiple',
        selected: parseBoolean(given),
        child: { type: 'text', parameters: { text: 'Sliced' } },
        onTap,
      },
    }),
    selector: 'label[data-enabled] input[type=checkbox]',
    set: click,
    read: isChecked,
  },
  note: createTextControl('inputText', 'Note'),
  card: createTextControl('inputTextArea', 'Card'),
  size: createRadioControl('small', ['', 'small', 'large'], (groupValue, onChanged) => ({
    type: 'radioGroup',
    parameters: {
      groupValue,
      radios: ['small', 'large'].map((value) => ({ value, label: value, selectedValue: '' })),
      onChanged,
    },
  })),
  stars: createRadioControl('1 / 3', ['0', '1', '2', '3'], (given, onChanged) => ({
    type: 'rating',
    parameters: { rating: given && Number(given), itemCount: 3, onChanged },
  })),
  way: {
    values: ['', 'fast'],
    node: (selectedValue, onTap) => ({
      type: 'optionSelect',
      parameters: { value: 'fast', selectedValue, child: { type: 'text', parameters: { text: 'Fast' } }, onTap },
    }),
    selector: 'label[data-enabled] input[type=radio]',
    set: click,
    read: (input) => ((input as HTMLInputElement).checked ? 'fast' : ''),
  },
  tile: {
    values: booleanValues,
    node: () => ({
      type: 'expansionTile',
      parameters: { title: { type: 'text', parameters: { text: 'Details' } }, children: [] },
    }),
    selector: '[aria-expanded]',
    set: click,
    read: (tile) => tile.ariaExpanded ?? '',
    isLocal: true,
  },
};
