import { type Examples, node, panel } from '../../../../sample-backend/nodes';

export const about = 'Colours the phone’s status bar as long as it is there.';

export const examples: Examples = {
  'The status bar takes this colour': node('overlayStyle', {
    backgroundColorReference: 'qx-color-brand-primary-basis',
    child: panel('Cold drinks', 'Twelve kinds'),
  }),
};
