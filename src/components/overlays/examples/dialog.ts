/*
 * Supplies sample dialog nodes, most of them variations on one shared question. A sample spreads
 * `question` first and then its own properties, so the later ones win and the rest stays. The
 * dialog also appears as the content of a tray and as the body of a page.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

const close = openPageAction('action:close_page');

/**
 * Both buttons run the same action, so either answer closes the dialog and nothing is emptied.
 */
const question = {
  title: 'Empty the cart?',
  description: 'Nine products will be gone.',
  primaryButtonLabel: 'Empty it',
  primaryButtonOnPressed: close,
  secondaryButtonLabel: 'Keep them',
  secondaryButtonOnPressed: close,
};

export const about =
  'A question or message with up to two buttons, as part of a page or a tray. To show a dialog on top of the page, use "action:action_confirmation" or the `overlayMessage` of a response.';

/**
 * The "criticallyHigh" sample replaces the title, description and both labels but inherits both
 * button actions. The older document gives its buttons as a list of nodes in `actions` instead of
 * labels. The takeover is a page of its own, since it fills the screen.
 */
export const examples: Examples = {
  'With two buttons': node('dialog', question),
  'The type "destructive"': node('dialog', { ...question, dialogType: 'destructive' }),
  'The type "criticallyHigh"': node('dialog', {
    ...question,
    title: 'Delete your account?',
    description: 'Your addresses, orders and vouchers will be gone, and nobody can bring them back.',
    primaryButtonLabel: 'Delete it',
    secondaryButtonLabel: 'Keep it',
    dialogType: 'criticallyHigh',
  }),
  'With one button and no close button': node('dialog', {
    title: 'Sold out',
    description: 'We will tell you when it is back.',
    showClose: false,
    primaryButtonLabel: 'Good',
    primaryButtonOnPressed: close,
  }),
  'Custom styles': node('dialog', {
    ...question,
    styleOverrides: {
      backgroundColor: 'qx-color-semantic-info-background',
      primaryButtonBackgroundColor: 'qx-color-semantic-info-text',
      borderRadius: 4,
      icon: 'x_circle',
    },
  }),
  'In a tray': node('tray', {
    trayType: 'static',
    child: node('listItem', { text: 'Empty the cart', trailingIcon: { iconName: 'trash' }, last: true }),
    content: node('dialog', question),
  }),
  'An older document': node('dialog', {
    title: 'Pay now?',
    description: 'Your card ends in 4711.',
    actions: [
      { type: 'flatButton', parameters: { text: 'Pay', action: close } },
      { type: 'outlineButton', parameters: { text: 'Later', action: close } },
    ],
  }),
  'Filling the whole screen': { type: 'page', body: [node('dialog', { ...question, variant: 'takeover' })] },
};
