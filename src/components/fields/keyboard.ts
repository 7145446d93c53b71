import type { InputHTMLAttributes, KeyboardEvent } from 'react';
import type { textInputAction, textInputType } from '../../design/inputEnumerations';

export type KeyboardType = (typeof textInputType.names)[number];
type InputAction = (typeof textInputAction.names)[number];
type Attributes = Pick<
  InputHTMLAttributes<HTMLInputElement>,
  'inputMode' | 'autoComplete' | 'autoCapitalize' | 'spellCheck' | 'enterKeyHint'
>;

/** Which keyboard the phone shows for each type of field, and what the browser can fill in automatically. */
export const keyboardAttributes: Readonly<Record<KeyboardType, Attributes>> = {
  text: {},
  multiline: {},
  datetime: { autoComplete: 'off' },
  number: { inputMode: 'numeric' },
  phone: { inputMode: 'tel', autoComplete: 'tel' },
  url: { inputMode: 'url', autoComplete: 'url', autoCapitalize: 'none', spellCheck: false },
  emailAddress: { inputMode: 'email', autoComplete: 'email', autoCapitalize: 'none', spellCheck: false },
  name: { autoComplete: 'name', autoCapitalize: 'words', spellCheck: false },
  streetAddress: { autoComplete: 'street-address', autoCapitalize: 'words', spellCheck: false },
  visiblePassword: { autoComplete: 'off', autoCapitalize: 'none', spellCheck: false },
};

/** Returns the value of the `enterkeyhint` attribute, which decides the text or symbol on the Enter key. */
export function toEnterKeyHint(action: InputAction | undefined): Attributes['enterKeyHint'] {
  switch (action) {
    case undefined:
    case 'none':
    case 'unspecified':
      return undefined;
    case 'go':
    case 'search':
    case 'send':
    case 'next':
    case 'previous':
      return action;
    case 'newline':
      return 'enter';
    default:
      return 'done';
  }
}

/**
 * Whether Enter was pressed to finish the text, and not to choose a word that the keyboard suggests. In the second
 * case, the key code is 229. `isComposing` can't tell the difference, because on phones it is true while any word is
 * typed.
 */
export function isEnterOutsideSuggestions({ key, keyCode }: KeyboardEvent): boolean {
  return key === 'Enter' && keyCode !== 229;
}

/**
 * Handles the Enter key. If the field's `enterKeyHint` is "next" or "previous", the next or previous field gets the
 * focus. Otherwise, the field loses the focus, which closes the phone's keyboard.
 */
export function handleEnterKey(event: KeyboardEvent<HTMLInputElement>): void {
  if (!isEnterOutsideSuggestions(event)) return;
  const { currentTarget: input } = event;
  const nextField = findNextField(input);
  if (nextField) nextField.focus();
  else input.blur();
}

/** Returns the field after or before `input`, if the `enterKeyHint` of `input` is "next" or "previous". */
function findNextField(input: HTMLInputElement): HTMLElement | undefined {
  const offset = { next: 1, previous: -1 }[input.enterKeyHint];
  if (offset === undefined) return undefined;
  const canBeFilledIn = (field: HTMLElement) =>
    !field.matches(':disabled, [readonly], [inert] *') && field.checkVisibility();
  const allFields = [...document.querySelectorAll<HTMLElement>('input, textarea')];
  const fields = allFields.filter((field) => field === input || canBeFilledIn(field));
  return fields[fields.indexOf(input) + offset];
}
