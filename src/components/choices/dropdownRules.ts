/*
 * Pairs three dropdown properties with an older name each, and passes the older value through one
 * shared conversion.
 */
import type { Rule } from '../../engine/nodes/merge';

/** What older dropdowns call by other names. */
export const dropdownRules: Readonly<Record<string, Rule>> = {
  placeholderButtonText: { from: 'hintText', as: filled, wins: true },
  label: { from: 'title', as: filled, wins: true },
  requiredText: { from: 'requireText', as: filled, wins: true },
};

/**
 * Must stay a function declaration: the map above refers to it while the module loads.
 */
function filled(text: string): string | undefined {
  // An empty text becomes undefined and so doesn't count as a value, while 'Size' stays 'Size'.
  return text || undefined;
}
