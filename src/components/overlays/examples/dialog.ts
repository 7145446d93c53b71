import { type Examples, node, open } from '../../../../sample-backend/nodes';

const close = open('action:close_page');

const question = {
  title: 'Empty the cart?',
  description: 'Nine products will be gone.',
  primaryButtonLabel: 'Empty it',
  primaryButtonOnPressed: close,
  secondaryButtonLabel: 'Keep them',
  secondaryButtonOnPressed: close,
};

export const about =
  'A question or a message that wants an answer, in the page or a tray. Over the page ask "action:action_confirmation" and the "overlayMessage" of an answer.';

export const examples: Examples = {
  'Two answers': node('dialog', question),
  'What can’t be undone': node('dialog', { ...question, dialogType: 'destructive' }),
  'What matters most': node('dialog', {
    ...question,
    title: 'Delete your account?',
    description: 'Your addresses, orders and vouchers will be gone, and nobody can bring them back.',
    primaryButtonLabel: 'Delete it',
    secondaryButtonLabel: 'Keep it',
    dialogType: 'criticallyHigh',
  }),
  'Without close control, one answer': node('dialog', {
    title: 'Sold out',
    description: 'We will tell you when it is back.',
    showClose: false,
    primaryButtonLabel: 'Good',
    primaryButtonOnPressed: close,
  }),
  'Colours and corners of its own': node('dialog', {
    ...question,
    styleOverrides: {
      backgroundColor: 'qx-color-semantic-info-background',
      primaryButtonBackgroundColor: 'qx-color-semantic-info-text',
      borderRadius: 4,
      icon: 'x_circle',
    },
  }),
  'The content of a tray, which it closes': node('tray', {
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
  'The whole screen': { type: 'page', body: [node('dialog', { ...question, variant: 'takeover' })] },
};
