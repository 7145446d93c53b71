import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:track_event': {
    'Its properties are its own parameters': press('I like it', 'action:track_event', {
      name: 'Offer Liked',
      offer: 'summer',
      openPageSuccess: '/others',
    }),
    'Its properties are a text': press('I like it', 'action:track_event', {
      name: 'Offer Liked',
      data: '{"offer": "summer", "places": [1, 3]}',
      openPageSuccess: '/others',
    }),
  },
  'action:identify': { 'Once a shopper is known': press('That’s me', 'action:identify') },
  'action:update_user_properties': {
    'Where the shopper lives': press('I live in Cali', 'action:update_user_properties', {
      city: 'Cali',
      country: 'CO',
      isNewUser: 'true',
      openPageSuccess: '/others',
    }),
  },
};
