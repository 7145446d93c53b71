import type { Examples } from '../../../../sample-backend/nodes';
import { olderExamplesOf } from './button';

export const about = 'The button with a border, for what matters less than the main button beside it.';

export const examples: Examples = olderExamplesOf('outlineButton', 'dark');
