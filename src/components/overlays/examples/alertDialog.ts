/*
 * Supplies sample nodes for a dialog that is part of the page and for buttons whose tap requests a
 * message on top of it, where `message` puts the requested type and style into both the label and
 * the parameters.
 */
import { type Examples, node, openPageAction, wrap } from '../../../../sample-backend/nodes';

/** Returns a button that shows a message on top of the page. */
const message = (messageType: string, style: string) =>
  node('button', {
    text: `${messageType}, ${style}`,
    variant: 'secondary',
    size: 'small',
    onTap: {
      type: 'get',
      url: 'action:action_confirmation',
      parameters: {
        messageType,
        style,
        title: 'Empty the cart?',
        message: 'Nine products will be gone.',
        duration: '5',
        confirmationLabel: 'Empty it',
        discardLabel: 'Keep them',
      },
    },
  });

export const about = 'The dialog of older documents. Use "dialog" in new ones.';

/**
 * Five banner styles plus the dialog and the snackbar make seven buttons. They differ only in type
 * and style, so all send the same title, labels and duration.
 */
export const examples: Examples = {
  'In a page, the same as "dialog"': node('alertDialog', {
    title: 'No delivery today',
    description: 'The harbour is closed because of the storm.',
    primaryButtonLabel: 'Tomorrow, then',
    primaryButtonOnPressed: openPageAction('action:close_page'),
  }),
  'As a message on top of the page': wrap([
    message('dialog', 'info'),
    message('snackbar', 'info'),
    ...['info', 'warning', 'error', 'success', 'userTriggeredStatus'].map((style) => message('banner', style)),
  ]),
};
