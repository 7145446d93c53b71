/*
 * Samples of a child with actions for both changes of visibility, and of one that is hidden by
 * `visible`.
 */
import { type Examples, node, panel } from '../../../../sample-backend/nodes';

export const about = 'Runs actions when its child appears on the screen and when it disappears.';

/**
 * Both actions of the first sample track the same event name, so the name alone doesn't tell
 * appearing from disappearing.
 */
export const examples: Examples = {
  'With both actions': node(
    'visibilityChanged',
    {
      onAppear: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      onDisappear: { type: 'get', url: 'action:track_event', parameters: { name: 'Offer Seen' } },
      child: panel('Free delivery', 'On your first three orders'),
    },
    'banner',
  ),
  Hidden: node('visibilityChanged', {
    visible: false,
    child: panel('Free delivery', 'On your first three orders'),
  }),
};
