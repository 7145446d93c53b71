/*
 * Pairs a one-line description with a single example, in which the width and height callbacks of
 * one node request the same `action:track_event` action around a chip.
 */
import { chip, type Examples, node } from '../../../../sample-backend/nodes';

export const about = 'Tells the page how much space is available.';

export const examples: Examples = {
  'Sends the available width and height': node(
    'layoutBuilder',
    {
      widthCallback: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      heightCallback: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      child: chip('As wide as it likes'),
    },
    'room',
  ),
};
