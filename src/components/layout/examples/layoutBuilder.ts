import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Tells the page how much room its child has.';

export const examples: Examples = {
  'Tells the page how much room there is': node(
    'layoutBuilder',
    {
      widthCallback: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      heightCallback: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      child: chip('As wide as it likes'),
    },
    'room',
  ),
};
