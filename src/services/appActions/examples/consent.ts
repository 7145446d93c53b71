/*
 * Provides sample buttons for the actions on privacy, contact and notifications, by action and
 * then by a description of what the example shows. The two parameters called `enabled` take
 * different values: the tracking action reads the words "enabled" and "disabled", while the action
 * for all ways of contact reads a boolean, which is written here as the text "false".
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

export const examples: ActionExamples = {
  'action:change_tracking_permission': {
    'Lets shoppers change their answer': actionButton('What others learn', 'action:change_tracking_permission'),
  },
  'action:enable_tracking_permission': {
    'Forbids it': actionButton('Tell nobody', 'action:enable_tracking_permission', {
      enabled: 'disabled',
      openPageSuccess: '/others',
    }),
  },
  'action:change_privacy_permission': {
    'Opens the privacy settings': actionButton('My data', 'action:change_privacy_permission'),
  },
  'action:change_notification_channel_permission': {
    'Opens the contact settings': actionButton(
      'How we may write to you',
      'action:change_notification_channel_permission',
    ),
  },
  'action:update_all_notification_preferences': {
    'Forbids all ways of contact': actionButton('Don’t write to me', 'action:update_all_notification_preferences', {
      enabled: 'false',
    }),
  },
  'action:register_for_push': {
    'Notifications about an order': actionButton('Tell me when it comes', 'action:register_for_push', {
      openPageFail: '/privacy',
    }),
  },
};
