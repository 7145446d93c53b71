/**
 * Returns the ARIA attributes of a group with a label. Without a label, returns no attributes: screen readers would
 * announce a group without a name.
 */
export function ariaAttributes(label: string | undefined, role: 'group' | 'radiogroup' | 'img' = 'group') {
  return label ? { role, 'aria-label': label } : {};
}

/**
 * Returns the ARIA attributes of an image or icon. An image without a label is a decoration, which screen readers skip.
 */
export function ariaImageAttributes(label: string | undefined) {
  return label ? ariaAttributes(label, 'img') : { 'aria-hidden': true };
}
