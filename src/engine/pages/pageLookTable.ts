import type { ThemeDataOverride } from '../../design/themeDocument';
import { type ComingPart, latePart } from '../nodes/latePart';

let table: typeof ThemeDataOverride | undefined;

/** What reads a page's own look, once it is loaded. */
export const pageLookTable = () => table;

const part = latePart(async () => {
  table = (await import('../../design/themeDocument')).ThemeDataOverride;
});

/** Few pages have a look of their own. Undefined when what reads it is there already. */
export function comingPageLook(): ComingPart | undefined {
  return table ? undefined : part();
}
