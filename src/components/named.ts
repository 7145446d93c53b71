/** What a part of a page is called by those who listen. Without a name it is no part of its own to them. */
export function named(label: string | undefined, role: 'group' | 'img' = 'group') {
  return label ? { role, 'aria-label': label } : {};
}
