import type { ActionCall } from './call';

/** Under this name a call stands in the action log and in analytics. */
export function interactionKind({ url, paginated, type }: ActionCall): string {
  if (url.startsWith('action:')) return url;
  if (paginated) return 'action:load_fragment';
  return type === 'navigation' ? 'action:open_page' : 'action:generic_use_case';
}

/** Each word with a capital and the rest small. Blanks stay as they are. */
export function titleCaseWords(text: string): string {
  return text
    .toLowerCase()
    .split(' ')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
}
