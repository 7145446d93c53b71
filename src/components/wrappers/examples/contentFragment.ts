import { type Examples, node, note, text } from '../../../../sample-backend/nodes';

export const about = 'A part of a page whose content is asked for when its place comes into view.';

export const examples: Examples = {
  'While it waits for its content': node(
    'contentFragment',
    {
      event: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      skeleton: node('container', { height: 72, decoration: { color: 'qx-color-neutral-20', borderRadius: 8 } }),
      child: node('container', {
        padding: '16',
        decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
        child: node('column', {
          crossAxisAlignment: 'start',
          children: [text('Recommended', { fontWeight: 'qx-font-weight-semibold' }), note('Because you like coffee')],
        }),
      }),
    },
    'recommended',
  ),
  'With its content': node('contentFragment', {
    loading: false,
    event: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
    skeleton: node('container', { height: 72, color: 'qx-color-neutral-20' }),
    child: node('container', {
      padding: '16',
      decoration: { color: 'qx-custom-component-surface', border: 'qx-color-neutral-30', borderRadius: 8 },
      child: node('column', {
        crossAxisAlignment: 'start',
        children: [text('Recommended', { fontWeight: 'qx-font-weight-semibold' }), note('Because you like coffee')],
      }),
    }),
  }),
};
