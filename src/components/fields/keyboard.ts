import type { InputHTMLAttributes, KeyboardEvent } from 'react';
import type { textInputAction, textInputType } from '../../design/enumerations';

export type KeyboardType = (typeof textInputType.names)[number];
type InputAction = (typeof textInputAction.names)[number];
type Attributes = Pick<
  InputHTMLAttributes<HTMLInputElement>,
  'inputMode' | 'autoComplete' | 'autoCapitalize' | 'spellCheck' | 'enterKeyHint'
>;

/** The keys that the phone offers, and what it may fill in by itself. */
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

/** What the keyboard writes on its Enter key. */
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
 * Phones compose each word, and press Enter in the middle of it. While they show a list of suggestions, Enter chooses one
 * and has the code of no key.
 */
export function isEnterOutsideSuggestions({ key, keyCode }: KeyboardEvent): boolean {
  return key === 'Enter' && keyCode !== 229;
}

/** Enter leads on to the next field where the key says so; else the shopper is done, and the keyboard goes. */
export function focusNextFieldOrBlurOnEnter(event: KeyboardEvent<HTMLInputElement>): void {
  const { currentTarget: input } = event;
  if (!isEnterOutsideSuggestions(event)) return;
  const steps = { next: 1, previous: -1 }[input.enterKeyHint] ?? 0;
  const fields = [...document.querySelectorAll<HTMLElement>('input, textarea')].filter(
    (field) => field === input || (!field.matches(':disabled, [readonly], [inert] *') && field.checkVisibility()),
  );
  const next = steps === 0 ? undefined : fields[fields.indexOf(input) + steps];
  if (next) next.focus();
  else input.blur();
}
