import { type Examples, node, panel } from '../../../../sample-backend/nodes';

export const about = 'Tells the page when its child comes on screen and when it has gone from there.';

export const examples: Examples = {
  'Tells when it comes on screen': node(
    'visibilityChanged',
    {
      onAppear: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      onDisappear: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      child: panel('Free delivery', 'On your first three orders'),
    },
    'banner',
  ),
  'Hidden: nothing shows': node('visibilityChanged', {
    visible: false,
    child: panel('Free delivery', 'On your first three orders'),
  }),
};
