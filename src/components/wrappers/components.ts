/*
 * Gathers wrapper components into one object, in which each component is found under its own name.
 */
import { flipper } from './flipper';
import { flipperAction } from './flipperAction';
import { form } from './form';
import { openContainer } from './openContainer';
import { widgetSelection } from './widgetSelection';

export const components = { flipper, flipperAction, form, openContainer, widgetSelection };
