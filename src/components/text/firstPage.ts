/*
 * Gathers the text components in one object, keyed by name.
 */
import { text } from './Text';
import { textView } from './textView';
import { textViewTemplate } from './textViewTemplate';
import { title } from './title';

export const components = { text, title, textView, textViewTemplate };
