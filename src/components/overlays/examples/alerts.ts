/*
 * Supplies sample alert nodes, from plain inline ones to a toast and a snackbar that float. Two
 * small helpers hold what several samples share: one builds an alert's button, the other the
 * properties of a removable alert.
 */
import { type Examples, node, openPageAction } from '../../../../sample-backend/nodes';

/**
 * The text is both the label and the only difference between these buttons, as each opens the same
 * page.
 */
const action = (text: string) => ({ text, onTap: openPageAction('/cart') });
/**
 * An inline alert ignores swipes even with `dismissable` on, so there this pair serves the close
 * button. The toast uses it for both.
 */
const removable = { dismissable: 'on', onClosePressed: openPageAction('/cart') };

export const about = 'A short message on a coloured background, as part of the page.';

/**
 * The snackbar sets `dismissable` itself instead of spreading `removable`, because a snackbar has
 * no close button that could use `onClosePressed`.
 */
export const examples: Examples = {
  'Values of "alertType"': [
    node('alerts', { message: 'We deliver until 22:00 today.' }),
    node('alerts', { alertType: 'success', message: 'Your order is on its way.' }),
    node('alerts', { alertType: 'warning', message: 'Only two left in our shop.' }),
    node('alerts', { alertType: 'error', message: 'Your card was refused.' }),
    node('alerts', { alertType: 'userTriggeredStatus', message: 'You are looking at an older order.' }),
  ],
  'A long message with a close button': node('alerts', {
    alertType: 'warning',
    message: 'The price of three products has changed since you put them into your cart. You pay what you see now.',
    ...removable,
  }),
  'With one button and with two': [
    node('alerts', { alertType: 'error', message: 'Your card was refused.', actions: [action('Change it')] }),
    node('alerts', { message: 'Is this still your address?', actions: [action('No'), action('Yes')] }),
  ],
  'A toast and a snackbar that can be swiped away': [
    node('alerts', { variant: 'toast', alertType: 'success', message: 'Saved for later', ...removable }),
    node('alerts', {
      variant: 'snackbar',
      message: 'Removed from your cart',
      dismissable: 'on',
      actions: [action('Undo')],
    }),
  ],
  'With a minimum height': node('alerts', { message: 'Thank you!', styleOverrides: { containerMinHeight: 80 } }),
};
