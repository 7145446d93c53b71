import { type Control, controls } from './rowControls';

/**
 * The action that tells the shop of a value. Given one, its address says it; else the control or these parameters do.
 */
export type Tell = (value?: string, parameters?: object) => object;

/** Something that stands on a page once, and tells the shop what is chosen in its own way. */
export interface PageControl extends Pick<Control, 'values' | 'selector' | 'set' | 'read'> {
  node(value: string, tell: Tell): { readonly type: string; readonly parameters: object };
  /** The values that a tap can choose, where those are not all. */
  readonly offered?: readonly string[];
  /** The name under which the value comes where neither the address nor a `formId` says it. */
  readonly name?: string;
  /** It holds nothing itself: what the shop has made of the last press stands beside it. */
  readonly isPressed?: boolean;
  /** It brings a part of the page, and the shop keeps nothing of it. */
  readonly isLookedFor?: boolean;
}

/** Tells the shop at one address what holds. */
function together(name: string): PageControl {
  const control = controls[name] as Control;
  return { ...control, node: (value, tell) => control.node(value, tell()) };
}

/** Has an address for each value. */
function apart(name: string, actions: (tell: Tell) => object): PageControl {
  const control = controls[name] as Control;
  return {
    ...control,
    node(value, tell) {
      const { type, parameters } = control.node(value, {});
      return { type, parameters: { ...parameters, onChanged: undefined, ...actions(tell) } };
    },
  };
}

type Face = (value: string, onTap: object) => object;

const text = (words: string, key?: string) => ({ type: 'text', key, parameters: { text: words } });
const asButton: Face = (value, onTap) => ({ type: 'button', parameters: { text: value, onTap } });
const asCard: Face = (value, onPressed) => ({ type: 'card', parameters: { child: text(value), onPressed } });
const asRow: Face = (value, onPressed) => ({ type: 'listTile', parameters: { title: value, text: '', onPressed } });

/** Buttons, one for each value. They share an address, so that the app can tell a change of mind from a second tap. */
function pressed(values: readonly string[], face: Face): PageControl {
  const buttons = (tell: Tell) => values.map((value) => face(value, tell(undefined, { chosen: value })));
  return {
    values,
    node: (now, tell) => ({
      type: 'column',
      parameters: { children: [text(now, `${values} now`), ...buttons(tell)] },
    }),
    name: 'chosen',
    selector: `[data-testid^="${values} now"]`,
    set: (now, value) => now.parentElement?.querySelectorAll('button')[values.indexOf(value)]?.click(),
    read: (now) => now.textContent ?? '',
    isPressed: true,
  };
}

export function foundText(found: string) {
  return { type: 'text', key: 'found', parameters: { nodeId: 'found', text: found } };
}

/** What the shop has found stands above the control that says what to look for, and the two must agree. */
function found(name: string, { selector, ...control }: PageControl): PageControl {
  const find = (list: HTMLElement) => list.parentElement?.querySelector<HTMLElement>(selector) as HTMLElement;
  return {
    values: control.values,
    node: (now, tell) => ({ type: 'column', parameters: { children: [foundText(now), control.node(now, tell)] } }),
    name,
    selector: '[data-testid^=found]',
    set: (list, value) => control.set(find(list), value),
    read(list) {
      const [shown, said] = [list.textContent ?? '', control.read(find(list))];
      return shown === said ? shown : `${shown}" under "${said}`;
    },
    isPressed: true,
    isLookedFor: true,
  };
}

const sizes = ['small', 'large'];
const views = ['list', 'tiles'];
const doors = ['front', 'back'];

export const pageControls: Readonly<Record<string, PageControl>> = {
  box: apart('box', (tell) => ({ onChecked: tell('true'), onUnchecked: tell('false') })),
  switch: apart('switch', (tell) => ({ onTrue: tell('true'), onFalse: tell('false') })),
  size: {
    ...apart('size', (tell) => ({
      radios: sizes.map((value) => ({ value, label: value, selectedValue: '', onChanged: tell(value) })),
    })),
    offered: sizes,
  },
  door: {
    values: ['', ...doors],
    offered: doors,
    node(selectedValue, tell) {
      const children = doors.map((value) => ({
        type: 'optionSelect',
        parameters: { value, child: text(value), onTap: tell(value) },
      }));
      return { type: 'optionSelectGroup', parameters: { selectedValue, children } };
    },
    selector: '[role=radiogroup]:has(label[data-enabled])',
    set: (group, value) => group.querySelectorAll('input')[doors.indexOf(value)]?.click(),
    read: (group) => doors[[...group.querySelectorAll('input')].findIndex(({ checked }) => checked)] ?? '',
  },
  chip: together('chip'),
  frame: together('frame'),
  stars: { ...together('stars'), offered: ['1', '2', '3'] },
  note: together('note'),
  price: {
    values: ['9', '7', '5'],
    node: (end, tell) => ({
      type: 'rangeSlider',
      parameters: { min: 0, max: 9, steps: 9, initialValue: { start: 0, end: Number(end) }, onChanged: tell() },
    }),
    selector: 'input[type=range]:last-of-type',
    set(dot, value) {
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(dot, value);
      dot.dispatchEvent(new Event('input', { bubbles: true }));
    },
    read: (dot) => (dot as HTMLInputElement).value,
  },
  time: pressed(['18:00', '19:00', '20:00'], asCard),
  day: pressed(['today', 'tomorrow'], asButton),
  street: pressed(['Elm', 'Oak'], asRow),
  basket: pressed(['Remove', 'Add'], asButton),
  sort: { ...pressed(['by name', 'by price'], asButton), isLookedFor: true },
  search: found('searchString', {
    values: ['', 'tea', 'rice'],
    node: (_, tell) => ({ type: 'search', parameters: { onChanged: tell() } }),
    selector: 'input',
    set(field, words) {
      field.focus();
      (field as HTMLInputElement).select();
      document.execCommand(words ? 'insertText' : 'delete', false, words);
    },
    read: (field) => (field as HTMLInputElement).value,
  }),
  view: found('selectedItem', {
    values: views,
    node: (view, tell) => ({
      type: 'segmentedControls',
      parameters: { items: views, initialSelection: view === 'list' ? 'left' : 'right', onChanged: tell() },
    }),
    selector: '[role=radiogroup]',
    set: (group, view) => group.querySelectorAll('input')[views.indexOf(view)]?.click(),
    read: (group) => views[[...group.querySelectorAll('input')].findIndex(({ checked }) => checked)] ?? '',
  }),
};

/** Ranges come as "{start: 0.0, end: 5.0}". */
export function valueIn(sent: string | undefined): string | undefined {
  return /end: (\d+)/.exec(sent ?? '')?.[1] ?? sent;
}
