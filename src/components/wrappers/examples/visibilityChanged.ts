import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

export const about = 'Tells the page when its child comes on screen and when it has gone from there.';

export const examples: Examples = {
  'Tells when it comes on screen': node(
    'visibilityChanged',
    {
      onAppear: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      onDisappear: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      child: node('container', {
        padding: '16',
        decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
        child: node('column', {
          crossAxisAlignment: 'start',
          children: [
            text('Free delivery', { fontWeight: 'qx-font-weight-semibold' }),
            note('On your first three orders'),
          ],
        }),
      }),
    },
    'banner',
  ),
  'Hidden: nothing shows': node('visibilityChanged', {
    visible: false,
    child: node('container', {
      padding: '16',
      decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'start',
        children: [
          text('Free delivery', { fontWeight: 'qx-font-weight-semibold' }),
          note('On your first three orders'),
        ],
      }),
    }),
  }),
};
