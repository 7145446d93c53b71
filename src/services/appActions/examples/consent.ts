import { type ActionExamples, press } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:change_tracking_permission': {
    'For a change of mind': press('What others learn', 'action:change_tracking_permission'),
  },
  'action:enable_tracking_permission': {
    'No to all': press('Tell nobody', 'action:enable_tracking_permission', {
      enabled: 'disabled',
      openPageSuccess: '/others',
    }),
  },
  'action:change_privacy_permission': { 'My data': press('My data', 'action:change_privacy_permission') },
  'action:change_notification_channel_permission': {
    'For those who are signed in': press('How we may write to you', 'action:change_notification_channel_permission'),
  },
  'action:update_all_notification_preferences': {
    'None at all': press('Don’t write to me', 'action:update_all_notification_preferences', { enabled: 'false' }),
  },
  'action:register_for_push': {
    'News of an order': press('Tell me when it comes', 'action:register_for_push', { openPageFail: '/privacy' }),
  },
};
