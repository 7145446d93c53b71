import { parameter } from '../../engine/actions/parameters';
import { type ButtonItem, emptyResult } from '../../engine/actions/response';
import { convertValuesToTexts } from '../../network/parameters';
import type { JsonMap } from '../../records/codecs';
import { appAction } from '../actions/appAction';

export const actions = {
  /** Shows a question with two buttons. Each button runs an action. */
  'action:action_confirmation': appAction(
    {
      /** "banner", "dialog" or "snackbar". With any other text nothing is shown. */
      messageType: parameter.text(''),
      /** The title of a dialog. Banners and snackbars have none. */
      title: parameter.text(''),
      /** The text of the message. Without a text nothing is shown. */
      message: parameter.text(''),
      /** The style of a banner: "info", "warning", "error" or "success". */
      style: parameter.text(),
      /**
       * How many seconds a banner or snackbar stays. Default: 8 for a banner and 2 for a snackbar, or longer if the
       * text takes longer to read.
       */
      duration: parameter.integer(),
      /** The maximum number of lines in a banner. For a snackbar, the maximum is always 4. */
      maxLines: parameter.integer(4),
      /** The text of the button that confirms. */
      confirmationLabel: parameter.text(''),
      /** The action of the confirming button: the URL of a request, a route, or the name of an app action. */
      confirmationEvent: parameter.text(''),
      /** The type of the confirming button's action, such as "post" or "navigation". Default: "get". */
      confirmationType: parameter.text(''),
      /** The parameters of the confirming button's action, as a JSON string. */
      confirmationParameters: parameter.map({}),
      /** The text of the dismiss button. In a dialog this button is highlighted. */
      discardLabel: parameter.text(''),
      /** The action of the dismiss button: the URL of a request, a route, or the name of an app action. */
      dismissEvent: parameter.text(''),
      /** The type of the dismiss button's action, such as "post" or "navigation". Default: "get". */
      dismissType: parameter.text(''),
      /** The parameters of the dismiss button's action, as a JSON string. */
      dismissParameters: parameter.map({}),
    },
    async ({ messageType: type, title, message, style, duration, maxLines, ...buttons }, { messages }) => {
      if (!['banner', 'dialog', 'snackbar'].includes(type)) return;
      const { confirmationLabel, confirmationEvent, confirmationType, confirmationParameters } = buttons;
      const { discardLabel, dismissEvent, dismissType, dismissParameters } = buttons;
      messages.showOrPostpone({
        type,
        title,
        message,
        style,
        maxLines,
        waitForSeconds: duration,
        durationInSeconds: duration,
        actions: [
          createButton(
            'confirmationLabel',
            confirmationLabel,
            confirmationEvent,
            confirmationType,
            confirmationParameters,
          ),
          createButton('discardLabel', discardLabel, dismissEvent, dismissType, dismissParameters),
        ],
      });
    },
  ),

  /** Opens a sheet on top of the page. */
  'action:show_custom_alert': appAction(
    {
      /**
       * The sheet as a JSON string: {"type": "bottomSheet", "data": {…}}. `data` contains the properties of a
       * "bottomSheet". Other types show nothing.
       */
      alertPayload: parameter.text(),
    },
    async ({ alertPayload }) => ({ ...emptyResult, customAppAlert: alertPayload }),
  ),
};

function createButton(name: string, label: string, action: string, type: string, parameters: JsonMap): ButtonItem {
  return { key: `confirmation.${name}`, label, action, type, parameters: convertValuesToTexts(parameters) };
}
