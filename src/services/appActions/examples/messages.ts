/*
 * Provides sample buttons that ask for a confirmation or show a sheet. The sheet is described by
 * JSON inside a single text parameter.
 */
import { type ActionExamples, actionButton } from '../../../../sample-backend/nodes';

/**
 * Shared by the dialog and the banner, which add only their presentation. It is spread last, so a
 * key added here replaces the same key of either example.
 */
const question = {
  message: 'Everything in it will be gone.',
  confirmationLabel: 'Empty it',
  confirmationEvent: '/api/cart/empty',
  confirmationType: 'post',
  discardLabel: 'Keep it',
};

export const examples: ActionExamples = {
  'action:action_confirmation': {
    'As a dialog': actionButton('Empty the cart', 'action:action_confirmation', {
      messageType: 'dialog',
      title: 'Empty the cart?',
      ...question,
    }),
    'As a banner': actionButton('Empty the cart', 'action:action_confirmation', {
      messageType: 'banner',
      style: 'warning',
      duration: '10',
      ...question,
    }),
  },
  'action:show_custom_alert': {
    'A sheet with a text': actionButton('What is in it?', 'action:show_custom_alert', {
      alertPayload: JSON.stringify({
        type: 'bottomSheet',
        data: { content: { type: 'text', parameters: { text: 'Water and carbon dioxide.' } } },
      }),
    }),
  },
};
