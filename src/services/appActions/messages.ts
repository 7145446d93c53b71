import { parameter } from '../../engine/actions/parameters';
import { type ButtonItem, emptyResult } from '../../engine/actions/response';
import { texts } from '../../network/parameters';
import type { JsonMap } from '../../records/kinds';
import { action } from '../actions/action';

export const actions = {
  /** Asks the shopper something. Each of the two buttons runs an action. */
  'action:action_confirmation': action(
    {
      /** "banner", "dialog" or "snackbar". Any other shows nothing. */
      messageType: parameter.text(''),
      /** Stands above the message of a dialog. */
      title: parameter.text(''),
      message: parameter.text(''),
      /** "info", "warning", "error" or "success". */
      style: parameter.text(),
      /** How many seconds a banner or a snackbar stays: 8 and 2 when not given. */
      duration: parameter.integer(),
      maxLines: parameter.integer(4),
      /** What the button says that agrees. */
      confirmationLabel: parameter.text(''),
      /** The address or the name of its action. */
      confirmationEvent: parameter.text(''),
      confirmationType: parameter.text(''),
      /** A JSON text. */
      confirmationParameters: parameter.map({}),
      /** What the button says that declines. In a dialog it stands out. */
      discardLabel: parameter.text(''),
      /** The address or the name of its action. */
      dismissEvent: parameter.text(''),
      dismissType: parameter.text(''),
      /** A JSON text. */
      dismissParameters: parameter.map({}),
    },
    async ({ messageType: type, title, message, style, duration, maxLines, ...buttons }, { messages }) => {
      if (!['banner', 'dialog', 'snackbar'].includes(type)) return;
      const { confirmationLabel, confirmationEvent, confirmationType, confirmationParameters } = buttons;
      const { discardLabel, dismissEvent, dismissType, dismissParameters } = buttons;
      messages.show({
        type,
        title,
        message,
        style,
        maxLines,
        waitForSeconds: duration,
        durationInSeconds: duration,
        actions: [
          button('confirmationLabel', confirmationLabel, confirmationEvent, confirmationType, confirmationParameters),
          button('discardLabel', discardLabel, dismissEvent, dismissType, dismissParameters),
        ],
      });
    },
  ),

  /** Shows a sheet over the page. */
  'action:show_custom_alert': action(
    {
      /** A JSON text: {"type": "bottomSheet", "data": {...}} with the properties of that component. */
      alertPayload: parameter.text(),
    },
    async ({ alertPayload }) => ({ ...emptyResult, customAppAlert: alertPayload }),
  ),
};

function button(name: string, label: string, action: string, type: string, parameters: JsonMap): ButtonItem {
  return { key: `confirmation.${name}`, label, action, type, parameters: texts(parameters) };
}
