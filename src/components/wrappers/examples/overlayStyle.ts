/*
 * A sample that replaces the default colour, `qx-color-neutral-10`, with a brand colour. The child
 * is ordinary content.
 */
import { type Examples, node, panel } from '../../../../sample-backend/nodes';

export const about = "Changes the colour of the phone's status bar while it is on the page.";

export const examples: Examples = {
  'A custom colour for the status bar': node('overlayStyle', {
    backgroundColorReference: 'qx-color-brand-primary-basis',
    child: panel('Cold drinks', 'Twelve kinds'),
  }),
};
