import { flipper, flipperAction } from './flipper';
import { form } from './form';
import { openContainer } from './openContainer';
import { widgetSelection } from './widgetSelection';

/** What a first page hardly shows. */
export const laterWrappersComponents = { flipper, flipperAction, form, openContainer, widgetSelection };
