/**
 * Returns the ARIA attributes of a group with a label. Without a label there are none, as screen readers would announce
 * a group without a name.
 */
export function ariaRoleAndLabel(label: string | undefined, role: 'group' | 'radiogroup' | 'img' = 'group') {
  return label ? { role, 'aria-label': label } : {};
}

/** Returns the ARIA attributes of an image or icon. Without a label it is decoration, and screen readers skip it. */
export function ariaImageOrHidden(label: string | undefined) {
  return label ? ariaRoleAndLabel(label, 'img') : { 'aria-hidden': true };
}
