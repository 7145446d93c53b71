/*
 * Provides sample buttons for the analytics actions. The two "Offer Liked" events show both ways
 * to pass properties: as parameters of the action, or as a JSON string in `data`, which can also
 * hold numbers and lists such as `[1, 3]`.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:track_event': {
    'With the properties as parameters': actionButton('I like it', 'action:track_event', {
      name: 'Offer Liked',
      offer: 'summer',
      openPageSuccess: '/others',
    }),
    'With the properties as a JSON string': actionButton('I like it', 'action:track_event', {
      name: 'Offer Liked',
      data: '{"offer": "summer", "places": [1, 3]}',
      openPageSuccess: '/others',
    }),
  },
  'action:identify': { 'Links the phone to the shopper': actionButton('That’s me', 'action:identify') },
  'action:update_user_properties': {
    'Reports where the shopper lives': actionButton('I live in Cali', 'action:update_user_properties', {
      city: 'Cali',
      country: 'CO',
      isNewUser: 'true',
      openPageSuccess: '/others',
    }),
  },
};
