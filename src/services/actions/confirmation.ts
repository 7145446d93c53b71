/*
 * Builds a message with two buttons from an action's parameters and hands it to the app, without
 * waiting for the answer.
 */
import { ButtonItem } from '../../engine/actions/response';
import { map } from '../../records/kinds';
import type { ActionRequest, AppParts } from './handler';
import { texts } from './together';

/** Asks the shopper in a "banner", "dialog" or "snackbar". The buttons name the actions that follow. */
export async function showConfirmation({ parameters = {} }: ActionRequest, app: AppParts): Promise<undefined> {
  const { messageType: type = '', title = '', message = '', style, duration = '', maxLines = '4' } = parameters;
  if (!['banner', 'dialog', 'snackbar'].includes(type)) return;
  // "confirmation" and "dismiss" are prefixes: "dismiss" reads dismissEvent, dismissType and
  // dismissParameters. Bad JSON throws before `show` is called, so no message appears.
  const button = (label: string, answer: string) =>
    ButtonItem.read({
      key: `confirmation.${label}`,
      label: parameters[label],
      action: parameters[`${answer}Event`],
      type: parameters[`${answer}Type`],
      parameters: texts(map.read(JSON.parse(parameters[`${answer}Parameters`] ?? '{}'))),
    });
  const seconds = wholeNumber(duration);
  app.messages.show({
    type,
    title,
    message,
    style,
    maxLines: wholeNumber(maxLines),
    waitForSeconds: seconds,
    durationInSeconds: seconds,
    actions: [button('confirmationLabel', 'confirmation'), button('discardLabel', 'dismiss')],
  });
}

function wholeNumber(text: string): number | undefined {
  // Signs and outer spaces pass: " 4 " gives 4. "1.5" and an empty text give undefined.
  return /^-?\d+$/.test(text.trim()) ? Number(text) : undefined;
}
