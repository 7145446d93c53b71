import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

export const about = 'Colours the phone’s status bar as long as it is there.';

export const examples: Examples = {
  'The status bar takes this colour': node('overlayStyle', {
    backgroundColorReference: 'qx-color-brand-primary-basis',
    child: node('container', {
      padding: '16',
      decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'start',
        children: [text('Cold drinks', { fontWeight: 'qx-font-weight-semibold' }), note('Twelve kinds')],
      }),
    }),
  }),
};
