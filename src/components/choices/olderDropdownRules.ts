import type { OlderFieldRule } from '../../engine/nodes/readWithOlderForm';

/** Rules that rename the properties of dropdowns in older documents. */
export const olderDropdownRules: Readonly<Record<string, OlderFieldRule>> = {
  placeholderButtonText: { from: 'hintText', as: undefinedIfEmpty, wins: true },
  label: { from: 'title', as: undefinedIfEmpty, wins: true },
  requiredText: { from: 'requireText', as: undefinedIfEmpty, wins: true },
};

function undefinedIfEmpty(text: string): string | undefined {
  return text || undefined;
}
