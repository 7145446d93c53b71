/*
 * Sample documents that show a fragment in both states of `loading`.
 */
import { type Examples, node, panel } from '../../../../sample-backend/nodes';

export const about = 'A part of a page that loads when the shopper scrolls to it.';

/**
 * The first sample leaves out `loading`, so the default of true applies and the skeleton is drawn.
 * With the default threshold of 0.3, about 22 of its 72 pixels in height have to be visible before
 * the event runs.
 */
export const examples: Examples = {
  'While the content loads': node(
    'contentFragment',
    {
      event: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      skeleton: node('container', { height: 72, decoration: { color: 'qx-color-neutral-20', borderRadius: 8 } }),
      child: panel('Recommended', 'Because you like coffee'),
    },
    'recommended',
  ),
  'With the content': node('contentFragment', {
    loading: false,
    event: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
    skeleton: node('container', { height: 72, color: 'qx-color-neutral-20' }),
    child: panel('Recommended', 'Because you like coffee'),
  }),
};
