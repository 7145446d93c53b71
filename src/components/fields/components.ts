/*
 * Gathers the field components in one object, keyed by their import names.
 */
import { inputText } from './inputText';
import { inputTextArea } from './inputTextArea';
import { search } from './search';

export const components = { inputText, inputTextArea, search };
