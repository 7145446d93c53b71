import { type Examples, node, text } from '../../../../sample-backend/nodes';

export const about = 'Tells the page how much room its child has.';

export const examples: Examples = {
  'Tells the page how much room there is': node(
    'layoutBuilder',
    {
      widthCallback: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      heightCallback: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      child: node('container', {
        padding: '12,6,12,6',
        decoration: { color: 'qx-color-neutral-20', borderRadius: 16 },
        child: text('As wide as it likes'),
      }),
    },
    'room',
  ),
};
