/** What a part of a page is called by those who listen. Without a name it is no part of its own to them. */
export function ariaRoleIfLabeled(label: string | undefined, role: 'group' | 'radiogroup' | 'img' = 'group') {
  return label ? { role, 'aria-label': label } : {};
}

/** The same for a picture or an icon. Without a name it is decoration, and nobody hears of it. */
export function ariaImageOrHidden(label: string | undefined) {
  return label ? ariaRoleIfLabeled(label, 'img') : { 'aria-hidden': true };
}
