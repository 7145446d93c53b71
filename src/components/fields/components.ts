import { inputText } from './InputText';
import { inputTextArea } from './InputTextArea';
import { search } from './Search';

export const components = { inputText, inputTextArea, search };
