import { type Examples, node, panel } from '../../../../sample-backend/nodes';

export const about = 'A part of a page whose content is asked for when its place comes into view.';

export const examples: Examples = {
  'While it waits for its content': node(
    'contentFragment',
    {
      event: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      skeleton: node('container', { height: 72, decoration: { color: 'qx-color-neutral-20', borderRadius: 8 } }),
      child: panel('Recommended', 'Because you like coffee'),
    },
    'recommended',
  ),
  'With its content': node('contentFragment', {
    loading: false,
    event: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
    skeleton: node('container', { height: 72, color: 'qx-color-neutral-20' }),
    child: panel('Recommended', 'Because you like coffee'),
  }),
};
