/*
 * Builds the outline button's examples by handing its type name and `'dark'` to a shared helper.
 */
import type { Examples } from '../../../../sample-backend/nodes';
import { olderExamplesOf } from './button';

export const about = 'A button with a border, for actions that are less important than the main button of the page.';

export const examples: Examples = olderExamplesOf('outlineButton', 'dark');
